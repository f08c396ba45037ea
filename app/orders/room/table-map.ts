import { html, render } from 'lit-html';

export function renderViewSala(place: HTMLElement) {
  render(html`<h2>Mappa Tavoli</h2>`, place);
}
