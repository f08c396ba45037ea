import { render, type TemplateResult } from 'lit-html';
import { fillMarkers } from './language';

/** Adds a hidden layer above the page. */
export function drawLayer(id: string, content: TemplateResult) {
  const layer = document.createElement('div');
  layer.id = id;
  layer.className = 'overlay hidden';
  document.body.append(layer);
  render(content, layer);
  fillMarkers(layer);
}
