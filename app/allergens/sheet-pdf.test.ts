import { expect, test } from 'vitest';
import { newPdf } from '../shell/pdf';
import { sheets } from './catalogue';
import { writeSheet } from './sheet-pdf';
import type { Component } from './sheet-record';

test('a long sheet is printed with its allergens at the end and a footer on each page', async () => {
  const pdf = await newPdf();
  const ingredienti = 'Farina di grano tenero, acqua, sale\n'.repeat(120);
  const allergeni_list = ['🌾 Glutine/Cereali', '🥛 Latte/Lattosio'];
  writeSheet(
    pdf,
    { nome: 'Pane', categoria: 'Singolo Piatto', is_digital: true, ingredienti, allergeni_list },
    [],
  );
  const pages = pdf.output().split('/Type /Page\n').slice(1);
  expect(pages.length).toBeGreaterThan(2);
  for (const page of pages) expect(page).toContain('| Zelu Velto+');
  expect(pages.at(-1)).toContain('Glutine/Cereali |  Latte/Lattosio');
  const heights = [...pdf.output().matchAll(/([\d.]+) Td/g)].map(([, height]) => Number(height));
  expect(Math.min(...heights)).toBeGreaterThan(20);
});

test('"no allergens" is not printed if an ingredient may have some, or has no allergen sheet', async () => {
  const printed = async (ingredienti: string, componenti_ricetta: Component[] = []) => {
    const pdf = await newPdf();
    writeSheet(pdf, { nome: 'Pane', is_digital: true, ingredienti, componenti_ricetta }, []);
    return pdf.output();
  };
  const none = 'js_nessun_allergene';
  expect(await printed('Acqua'), 'before the latest changes have come').not.toContain(none);
  Object.assign(sheets, { isCurrent: true });
  expect(await printed('Acqua')).toContain(none);
  expect(await printed('Burro')).not.toContain(none);
  expect(await printed('', [{ id: 'gone', nome: 'Curry', categoria: '' }])).not.toContain(none);
});
