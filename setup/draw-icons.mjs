// Draws the application's icons from app/public/logo.svg: node setup/draw-icons.mjs
import { execFileSync } from 'node:child_process';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { findBrowser } from './programs.mjs';

const FOLDER = 'app/public';
const logo = readFileSync(`${FOLDER}/logo.svg`, 'utf8');
const SLATE = '#0f172a';

draw('image.png', 128, 128, 'transparent');
// Devices crop these icons, so the logo needs a background and a margin.
draw('icona_app.png', 180, 160, SLATE);
draw('icona_app_192.png', 192, 162, SLATE);
draw('icona_app_512.png', 512, 432, SLATE);

function draw(name, size, logoSize, ground) {
  const page = resolve(`${FOLDER}/icon.html`);
  const style = `margin: 0; width: ${size}px; height: ${size}px; display: grid; place-items: center; background: ${ground}`;
  writeFileSync(
    page,
    `<body style="${style}"><div style="width: ${logoSize}px; height: ${logoSize}px">${logo}</div>`,
  );
  execFileSync(findBrowser(), [
    '--headless',
    '--no-sandbox',
    '--default-background-color=00000000',
    `--window-size=${size},${size}`,
    `--screenshot=${resolve(FOLDER, name)}`,
    `file://${page}`,
  ]);
  rmSync(page);
}
