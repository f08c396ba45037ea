const mark = (tab: Element, open: boolean) => {
  tab.classList.toggle('active', open);
  tab.ariaCurrent = open ? 'true' : null;
};

/** Marks a tab as the open one of its row. */
export function markTab(tab: Element) {
  for (const other of tab.parentElement!.querySelectorAll(':scope > .tab')) mark(other, other === tab);
}

export function unmarkAllTabs() {
  for (const tab of document.querySelectorAll('.tab.active')) mark(tab, false);
}

/** Marks the tabs inside the screens as they are pressed; what a tab opens is up to its screen. */
export function followTabRows() {
  document.addEventListener('click', (event) => {
    const tab = (event.target as Element).closest('.tabs > .tab');
    if (tab) markTab(tab);
  });
}
