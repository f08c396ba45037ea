const mark = (tab: Element, open: boolean) => {
  tab.classList.toggle('active', open);
  tab.ariaCurrent = open ? 'true' : null;
};

/** Marks a tab as the open one of its row. */
export function markTab(tab: Element) {
  const row = tab.parentElement!;
  for (const other of row.querySelectorAll(':scope > .tab')) mark(other, other === tab);
  if (!row.checkVisibility()) return;
  // In a row that scrolls, the tab may be out of view.
  if (row.matches('.sidebar-nav')) return tab.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  const [seen, own] = [row.getBoundingClientRect(), tab.getBoundingClientRect()];
  if (own.left < seen.left || own.right > seen.right)
    row.scrollBy({ left: own.left + own.width / 2 - seen.left - seen.width / 2, behavior: 'smooth' });
}

export function unmarkAllTabs() {
  for (const tab of document.querySelectorAll('.tab.active')) mark(tab, false);
}

/** When the user clicks a tab outside the sidebar, marks it as open. Other code shows the tab's content. */
export function followTabRows() {
  document.addEventListener('click', (event) => {
    const tab = (event.target as Element).closest('.tabs > .tab');
    if (tab) markTab(tab);
  });
}
