import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { setMode } from './screens';

/** Connects the sidebar: each tab shows its screen. On a narrow page, a click on a tab also closes the menu. */
export function connectSidebar() {
  const sidebar = document.querySelector('.sidebar-cassa');
  const button = element('btn-menu');
  const openMenu = (open: boolean) => {
    sidebar?.classList.toggle('menu-open', open);
    button?.setAttribute('aria-expanded', String(open));
  };
  button?.addEventListener('click', () => openMenu(!sidebar?.classList.contains('menu-open')));
  document.querySelector('.app-workspace')?.addEventListener('click', () => openMenu(false));

  for (const tab of document.querySelectorAll<HTMLElement>('.sidebar-nav .tab')) {
    tab.addEventListener('click', () => openMenu(false));
    if (tab.id.startsWith('tab-')) tab.addEventListener('click', () => setMode(tab.id.slice('tab-'.length)));
  }
  element('tab-opzioni')?.addEventListener('click', () =>
    setTimeout(() => operations.loadTurniConfig(), 100),
  );
}
