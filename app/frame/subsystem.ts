import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { Operations } from '../ground/operations';
import type { StoreValue } from '../ground/state';
import type { TextKey } from '../shell/dictionary';
import type { Sheet } from '../shell/sheets';

/** A screen of the work area. `setMode(mode)` shows it, and so does the sidebar's tab `tab-<mode>`, if there is one. */
export interface Screen {
  mode: string;
  /** The heading: its Italian text, and its key in the dictionary, if it has one. */
  heading: [key: TextKey | null, italian: string];
  /** Drawn once. */
  content: TemplateResult;
  /** Runs each time the screen is about to be shown. */
  opened?: () => void;
  /** Whether the screen's input can only be saved with a network. */
  needsServer?: boolean;
}

/** A view of the options screen in which the head office manages something for all stores. */
export interface ManagementView {
  /** The view's ID: one of `MANAGEMENT_VIEWS`. */
  id: string;
  heading: TemplateResult;
  content: TemplateResult;
  /** The tile that opens this view. It appears beside the list of stores. */
  tile: {
    id?: string;
    icon: string;
    heading: TemplateResult;
    hint: TemplateResult;
    action: TemplateResult;
    /** Checks that the role may see the view, and then shows it with `showManagementView`. */
    open: () => void;
  };
}

/** IDs of the cards in a store's configuration. The content of each card comes from the `storeCards` of a subsystem. */
export type StoreCard =
  | 'card-config-turni'
  | 'card-config-checklist'
  | 'card-config-prodotti'
  | 'card-config-macchinari'
  | 'loc-config-merci-card'
  | 'loc-config-laundry-card'
  | 'loc-config-gas-card'
  | 'loc-config-olio-card'
  | 'loc-config-pulizie-card'
  | 'loc-config-stampanti-card';

/**
 * A view of a store's register, such as its deliveries. It is defined in the folder of its subject, such as
 * `app/goods`.
 */
export interface RegisterView {
  /** The view's name: `switchRegistroView` opens the view by this name, and its element is `view-reg-<id>`. */
  id: 'temp' | 'checklist' | 'buffet' | 'merci' | 'fornitori' | 'pulizie';
  tab: { id: string; icon: string; name: TextKey };
  /** The content of the view. It is drawn only once, so the view has to update its changing parts itself. */
  content: TemplateResult;
  /** The view's own filters, beside the filter for the days. */
  filters?: TemplateResult;
  /**
   * Whether the view shows the days that are chosen in the register (`registerPeriod`). Otherwise, it has a period of
   * its own.
   */
  ofPeriod: boolean;
  /** Runs when the user opens the view, before it is loaded. */
  opened?: () => void;
  /** Runs when the user opens the view, and when the selected days change. */
  load: () => void;
}

/** What one part of the application adds to the page. `application.ts` combines them all. */
export interface Subsystem {
  screens?: Screen[];
  managementViews?: ManagementView[];
  /** The content of cards in a store's configuration, below their headings. */
  storeCards?: Partial<Record<StoreCard, TemplateResult>>;
  /** Views of the store's register. */
  registerViews?: RegisterView[];
  /** The filters for the head office's register, which shows the records of all stores. */
  groupRegister?: TemplateResult;
  /** Dialogs that the screens open over the page. */
  sheets?: Sheet[];
  /** Functions that other folders call through `operations` instead of importing them. */
  operations?: Partial<Operations>;
  /** Further names on the global object, for code outside our modules. */
  outside?: Record<string, unknown>;
  /** Values of the open store that are also global variables, for code outside our modules. */
  storeValues?: Record<string, StoreValue<unknown>>;
  /** Runs once, when everything is drawn and no store has been opened yet. */
  ready?: () => void;
}

/** Functions that run before a screen is shown, by the screen's ID (`mode`). */
export const entryActions = new Map<string, () => void>();

/** Draws the section of a screen, hidden, into the work area. */
export function drawScreen(
  { mode, heading: [key, italian], content, opened, needsServer = false }: Screen,
  workArea: HTMLElement,
) {
  if (opened) entryActions.set(mode, opened);
  const place = document.createElement('div');
  workArea.append(place);
  render(
    html`
      <section id="mode-${mode}" class="mode hidden" data-needs-server=${needsServer} aria-labelledby="heading-${mode}">
        <h1 id="heading-${mode}" data-i18n=${key ?? nothing}>${italian}</h1>
        ${content}
      </section>
    `,
    place,
  );
}
