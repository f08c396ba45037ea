import { expect, test } from 'vitest';
import { costOfCart } from '../guestmenu/cart-cost';
import { guestOrder } from '../guestmenu/guest-order';
import { billNote, printedLines } from '../orders/bill/bill';
import { type Account, accountOf, exact } from './account';
import { withPortion } from './cart';
import { checkoutOf, placesOf } from './checkout';
import { FormulaIsFull, type FormulaState, formulasAt } from './formulas';
import { type Category, menuFrom } from './menu';
import { type Order, type OrderLine, orderFrom, TAKEAWAY } from './order';
import { applySeenRefund, settledAtTill, withPayments } from './payments';
import { ChangedTwice, orderAfterSending } from './sending';
import { coverCharge } from './service-options';

const PER_COVER = 2;
const MINUTE = 60_000;

/** Repeatable random numbers for a given seed. */
function randomly(seed: number) {
  let state = seed;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  };
  const below = (count: number) => Math.floor(next() * count);
  return { below, oneOf: <T>(things: readonly T[]): T => things[below(things.length)]! };
}

const withAll = (cart: OrderLine[], dishes: OrderLine[]) =>
  dishes.reduce((all, dish) => withPortion(all, dish), cart);

/** Simulates an evening at one table and the money that was really paid. */
class Evening {
  readonly random;
  readonly story: string[] = [];
  stored: object | undefined;
  now = 1_000_000;
  online = 0;
  cash = 0;
  /** Whether a refund may be due now, as after a removed dish or a double payment. */
  mayBeTooMuch = false;
  prices = { pasta: 8, pizza: 10.5, Sushi: 25 };
  charge = PER_COVER;
  /** All names that the formula has had, the current one last. */
  names = ['Sushi'];
  /** Whether the formula is on sale. */
  isSold = true;
  /** The table's costs and payments, as the waiter saw them before counting the money for a refund. */
  counting?: Account;
  readonly asking: { quando: number; importo: number; phone: number; isLeft?: boolean }[] = [];
  readonly dialogs: { order?: Order; opened: OrderLine[]; cart: OrderLine[]; covers: number }[] = [];

  constructor(
    seed: number,
    readonly sala = 'Sala',
    /** Whether the payment service adds a receipt for each payment, or only marks what is paid. */
    readonly hasReceipts = false,
  ) {
    this.random = randomly(seed);
  }

  get menu(): Category[] {
    return menuFrom([
      {
        nome: 'Piatti',
        prodotti: [
          { id_catalogo: 'pasta', prezzo: this.prices.pasta },
          { id_catalogo: 'pizza', prezzo: this.prices.pizza },
        ],
      },
      {
        nome: this.names.at(-1),
        nomi_precedenti: this.names.slice(0, -1),
        partita: 'speciale_1',
        is_ayce: this.isSold,
        prezzo_formula: this.prices.Sushi,
        prodotti: [{ id_catalogo: 'roll' }],
      },
      {
        nome: 'Carne',
        partita: 'speciale_2',
        is_ayce: true,
        prezzo_formula: 30,
        prodotti: [{ id_catalogo: 'steak' }],
      },
    ]);
  }

  get isTakeaway() {
    return this.sala === TAKEAWAY;
  }

  get order(): Order | undefined {
    return this.stored && orderFrom(this.stored);
  }

  get perCover() {
    return coverCharge({ costo_coperto: this.charge }, this.order);
  }

  /** Updates the stored order with a copy of these fields, as the database does. */
  store(fields: object) {
    this.stored = JSON.parse(JSON.stringify({ ...this.stored, ...fields }));
  }

  /**
   * Returns the table's formulas. `more()` returns how many seats to add to those that the table has already ordered.
   */
  formulas(order = this.order, more: () => number = () => 0, cart: OrderLine[] = []) {
    const at = (chosen: Record<string, number>) =>
      formulasAt({ menu: this.menu, order, cart, covers: order?.coperti || 2, chosen, holdsUp: () => false });
    return at(Object.fromEntries(at({}).map(({ nome, postiDb }) => [nome, postiDb + more()])));
  }

  dish(order = this.order): OrderLine {
    const id = this.random.oneOf(['pasta', 'pizza', 'roll', 'steak', 'bread'] as const);
    const ayce_partita = id === 'roll' ? 'speciale_1' : id === 'steak' ? 'speciale_2' : undefined;
    // A formula that was switched off can still be in a guest's cart.
    const known = this.formulas(order).find(({ partita }) => partita === ayce_partita);
    const ayce_formula = known?.nome ?? this.names.at(-1)!;
    const prezzo = id === 'pasta' || id === 'pizza' ? this.prices[id] : 0;
    return {
      id,
      nome: id,
      prezzo,
      prezzo_base: prezzo,
      qty: 1 + this.random.below(2),
      note: '',
      uscita: 1,
      is_ayce_item: ayce_partita !== undefined,
      ...(ayce_partita && { ayce_formula, ayce_partita }),
    };
  }

  guestOrders() {
    const cart = [this.dish(), ...(this.random.below(2) ? [this.dish()] : [])];
    const isOnline = this.random.below(2) === 1;
    const phone = this.random.below(3);
    const { order } = this;
    const formulas = this.formulas(order, () => this.random.below(3), cart);
    const seats = Object.fromEntries(formulas.map(({ nome, postiEffettivi }) => [nome, postiEffettivi]));
    const isOrdered = ({ nome }: FormulaState) => cart.some(({ ayce_formula }) => ayce_formula === nome);
    const own = this.asking.filter((one) => one.phone === phone).map(({ quando }) => quando);
    const table = { sala: 'Sala', covers: 2, perCover: this.perCover };
    const sold = formulas
      .map((formula) => ({ formula, posti: formula.postiEffettivi - formula.postiDb }))
      .filter(({ formula, posti }) => posti > 0 && isOrdered(formula));
    const shown = costOfCart({ ...table, order, cart, method: 'stripe', sold, now: this.now, own });
    const sent = this.sendsFromPhone(cart, seats, isOnline ? 'stripe' : 'cassa');
    if (!isOnline) return;
    const places = placesOf(sent.added, this.order!, this.now, own);
    // A random cart can have more dishes of a formula than seats, which the real page prevents. Do not compare its
    // price.
    const isAsShown = formulas.every(
      ({ nome }) =>
        (sent.seats[nome] ?? 0) === (sold.find(({ formula }) => formula.nome === nome)?.posti ?? 0),
    );
    const wish = { places, seats: sent.seats, covers: shown.covers.cost };
    this.pays(phone, wish, isAsShown ? shown.total : undefined);
  }

  sendsFromPhone(cart: OrderLine[], seats: Record<string, number>, method: 'cassa' | 'stripe' = 'cassa') {
    const sending = { sala: 'Sala', tavolo: '1', cart, covers: 2, perCover: this.perCover, method, seats };
    const sent = guestOrder(sending, this.menu, this.now, this.stored as Record<string, unknown>);
    this.store(sent.fields);
    return sent;
  }

  pays(phone: number, wish?: Parameters<typeof checkoutOf>[3], shown?: number) {
    // A phone's new checkout replaces its earlier ones, unless it has forgotten them because the guest closed the page.
    const isNew = shown === undefined && !this.random.below(5);
    const own = isNew ? [] : this.asking.filter((one) => one.phone === phone).map(({ quando }) => quando);
    for (const one of this.asking) one.isLeft ||= own.includes(one.quando);
    const order = this.order!;
    const checkout = checkoutOf(order, this.perCover, this.now, wish, own);
    expect(checkout.importo).toBeLessThanOrEqual(accountOf(order, this.perCover).due);
    if (shown !== undefined) expect(checkout.importo, 'asked as shown').toBe(shown);
    if (checkout.importo < 0.5) return;
    this.store({ pagamenti: [...(order.pagamenti ?? []), checkout] });
    this.asking.push({ quando: this.now, importo: checkout.importo, phone });
  }

  /** The payment service marks the paid lines of a checkout, sometimes only the first one. */
  paymentEnds() {
    const [paid] = this.asking.splice(this.random.below(this.asking.length), 1);
    const checkout = this.order?.pagamenti?.find(({ quando }) => quando === paid?.quando);
    if (!paid || this.random.below(3) === 0) return;
    if (!checkout) throw new Error('A payment on its way is no longer known.');
    const { carrello, formula_ayce, pagamenti = [], pagamenti_ricevuti = [] } = this.order!;
    // If a guest pays after the reservation of the dishes has ended, the dishes may already be paid. Only receipts show
    // such a double payment.
    const isLate = paid.isLeft || this.now - paid.quando > 5 * MINUTE;
    const hasCarrier =
      checkout.righe.length > 0 || Object.values(checkout.formule).some(({ segnata }) => !segnata);
    if (!this.hasReceipts && (isLate || !hasCarrier)) return;
    if (isLate) this.mayBeTooMuch = true;
    this.online = exact(this.online + paid.importo);
    const [first] = checkout.righe;
    const isKnownByOne = pagamenti.filter(({ righe }) => righe.includes(first!)).length === 1;
    const marked = isKnownByOne && !this.random.below(3) ? [first] : checkout.righe;
    const receipt = { pagamento: String(paid.quando), importo: paid.importo };
    this.store({
      ...(this.hasReceipts && { pagamenti_ricevuti: [...pagamenti_ricevuti, receipt] }),
      carrello: carrello.map((line, place) =>
        marked.includes(place) ? { ...line, pagato_online: true } : line,
      ),
      formula_ayce: Object.fromEntries(
        Object.entries(formula_ayce).map(([nome, entry]) => [
          nome,
          checkout.formule[nome] ? { ...entry, pagato_online: true } : entry,
        ]),
      ),
    });
  }

  waiterOpens() {
    const { order } = this;
    const opened = order?.carrello ?? [];
    this.dialogs.push({ order, opened, cart: structuredClone(opened), covers: order?.coperti ?? 2 });
  }

  waiterSends() {
    const [dialog] = this.dialogs.splice(this.random.below(this.dialogs.length), 1);
    if (!dialog) return this.waiterOpens();
    const { order, opened, covers } = dialog;
    let { cart } = dialog;
    const place = this.random.below(cart.length || 1);
    const change = this.random.below(8);
    const replace = (line: Partial<OrderLine>) =>
      cart.map((one, position) => (position === place ? { ...one, ...line } : one));
    if (change < 2) cart = withPortion(cart, this.dish(order));
    else if (change === 2 && cart[place]) {
      cart = replace({ qty: cart[place].qty - 1 }).filter(({ qty }) => qty > 0);
      this.mayBeTooMuch = true;
    } else if (change === 3 && cart[place])
      cart = replace({ prezzo: cart[place].prezzo + 1.5, note: 'Doppio' });
    else if (change === 4 && cart[place]) cart = replace({ uscita: 2 });
    else if (change === 5 && cart[place] && cart[place].prezzo > 1) {
      // The waiter orders the dish from another category, which sells it for less.
      cart = replace({ prezzo: cart[place].prezzo - 1 });
      this.mayBeTooMuch = true;
    }
    const coperti = this.random.below(4) ? covers : this.random.below(5);
    const formulas = formulasAt({
      menu: this.menu,
      order,
      covers: coperti || 1,
      cart,
      chosen: Object.fromEntries(
        this.formulas(order, undefined, cart).map(({ nome }) => [nome, this.random.below(3)]),
      ),
      holdsUp: () => false,
    });
    const before = this.order?.coperti ?? 0;
    this.sendsFromTill(opened, cart, coperti, formulas, covers);
    if (this.order!.coperti < before) this.mayBeTooMuch = true;
    // Simulates a lost answer of the server: the order dialog stays open, and later sends further changes.
    if (!this.random.below(4)) this.dialogs.push({ order: this.order, opened: cart, cart, covers: coperti });
  }

  sendsFromTill(
    opened: OrderLine[],
    carrello: OrderLine[],
    coperti: number,
    formulas: FormulaState[],
    covers = coperti,
  ) {
    // Takeaway customers may pay when ordering.
    const isPaid = this.isTakeaway && !this.stored && !this.random.below(3);
    const sending = {
      sala: this.sala,
      tavolo: '1',
      coperti: this.isTakeaway ? 0 : coperti,
      carrello,
      operatore: 'anna',
      opened: { carrello: opened, coperti: covers },
      formulas,
      perCover: this.perCover,
      customer: isPaid ? ({ stato_pagamento: 'pagato' } as const) : {},
    };
    this.store(orderAfterSending(sending, this.menu, this.now, this.order).order);
    if (isPaid) this.cash = accountOf(this.order!, this.perCover).total;
  }

  kitchenCooks() {
    this.store({ carrello: this.order?.carrello.map((line) => ({ ...line, stato_kds: 'pronto' })) });
  }

  tillSettles() {
    const order = this.order!;
    const { due, cassa } = accountOf(order, this.perCover);
    const isPaid = order.stato_pagamento !== 'pagato';
    this.cash = isPaid ? exact(this.cash + due) : 0;
    if (!isPaid) this.counting = undefined;
    if (!isPaid && !cassa) return;
    if (this.asking.length) this.mayBeTooMuch = true;
    this.store({
      ...settledAtTill(order, isPaid, this.perCover),
      stato_pagamento: isPaid ? 'pagato' : 'da_pagare',
    });
  }

  tillGivesBack() {
    const now = accountOf(this.order!, this.perCover);
    const seen = this.counting ?? now;
    const { surplus } = seen;
    if (!surplus) return;
    // Guests can order while a waiter counts the money.
    if (!this.counting && this.random.below(2)) {
      this.counting = seen;
      return;
    }
    this.store(applySeenRefund(this.order!, seen, this.perCover)!);
    // A colleague confirms the same refund: it must not be recorded twice.
    if (!this.counting) expect(applySeenRefund(this.order!, seen, this.perCover)).toBeUndefined();
    this.counting = undefined;
    // Money that was paid online is refunded first, then cash.
    const fromOnline = exact(now.online - accountOf(this.order!, this.perCover).online);
    expect(fromOnline).toBeGreaterThanOrEqual(0);
    expect(fromOnline).toBeLessThanOrEqual(surplus);
    this.online = exact(this.online - fromOnline);
    this.cash = exact(this.cash - (surplus - fromOnline));
  }

  pricesChange() {
    this.prices = { pasta: 7 + this.random.below(3), pizza: 10.5, Sushi: 24 + this.random.below(3) };
  }

  chargeChanges() {
    // A paid table whose total is 0 must stay paid, so do not change the cover charge now.
    const isFree = this.order && accountOf(this.order, this.perCover).total === 0;
    if (!this.asking.length && !isFree) this.charge = this.random.below(4);
  }

  formulaIsRenamed() {
    this.names.push(`Sushi ${this.names.length}`);
  }

  formulaIsSwitched() {
    this.isSold = !this.isSold;
  }

  get seats() {
    return Object.values(this.order?.formula_ayce ?? {}).reduce((sum, { posti }) => sum + posti, 0);
  }

  step() {
    this.now += 1 + this.random.below(2 * MINUTE);
    const what = this.random.oneOf([
      'guestOrders',
      'guestOrders',
      'paymentEnds',
      'paymentEnds',
      'waiterOpens',
      'waiterSends',
      'waiterSends',
      'kitchenCooks',
      'tillSettles',
      'tillGivesBack',
      'pricesChange',
      'chargeChanges',
      'formulaIsRenamed',
      'formulaIsSwitched',
      'guestPaysAll',
    ] as const);
    if (!this.stored && !/guestOrders|waiter|pricesChange|chargeChanges|formulaIs/i.test(what)) return;
    if (this.isTakeaway && /guest|payment/.test(what)) return;
    this.story.push(what);
    const { seats } = this;
    try {
      if (what === 'guestPaysAll') this.pays(this.random.below(3));
      else this[what]();
    } catch (error) {
      if (!(error instanceof FormulaIsFull || error instanceof ChangedTwice)) throw error;
      this.story.push('refused');
    }
    if (this.seats > seats)
      expect(this.seats, 'seats of a table').toBeLessThanOrEqual(this.order!.coperti || 1);
  }

  check() {
    const { order } = this;
    if (!order) return;
    const { carrello, formula_ayce, coperti } = order;
    const seats = Object.values(formula_ayce).reduce((sum, one) => sum + one.posti * one.prezzo_unitario, 0);
    const atTable = this.isTakeaway ? 0 : seats + coperti * this.perCover;
    const had = carrello.reduce((sum, { prezzo, qty }) => sum + prezzo * qty, atTable);
    const paid = this.online + this.cash;
    const { total, online, cassa, due, surplus } = accountOf(order, this.perCover);
    expect({ total, paid: exact(online + cassa), due, surplus }).toEqual({
      total: exact(had),
      paid: exact(paid),
      due: exact(Math.max(0, had - paid)),
      surplus: exact(Math.max(0, paid - had)),
    });
    if (!this.mayBeTooMuch) expect(surplus).toBe(0);
    if (order.stato_pagamento === 'pagato') expect(due, 'said to be paid').toBe(0);
    const sold = Object.keys(formula_ayce).filter(
      (name) => /Sushi/.test(name) && formula_ayce[name]!.posti > 0,
    );
    expect(sold.length, 'a formula is charged once').toBeLessThan(2);
    const unsold = carrello.filter(({ ayce_formula }) => ayce_formula && !formula_ayce[ayce_formula]?.posti);
    if (!this.isTakeaway) expect(unsold, 'eaten without a seat').toEqual([]);
    this.checkPaper(order);
  }

  /** Checks that the printed bill has the same totals as `accountOf`. */
  checkPaper(order: Order) {
    const account = accountOf(order, this.perCover);
    const table = { sala: this.sala, tavolo: '1', company: '', lines: order.carrello, account };
    const note = billNote(table);
    const covers = note.copertiQuantita! * note.copertoCostoUnitario!;
    const lines = printedLines(table).reduce((sum, { prezzo, qty }) => sum + prezzo * qty, covers);
    expect([exact(lines), note.totaleGiaPagato, note.totaleDaSaldare]).toEqual([
      account.total,
      exact(account.online + account.cassa),
      account.due,
    ]);
  }
}

/** Simulates random evenings. `EVENINGS` sets their number, `SEED` repeats a failed one. */
function drawn(spend: (evening: Evening) => void) {
  const first = Number(process.env.SEED) || Date.now() % 1_000_000_000;
  const evenings = Number(process.env.EVENINGS) || (process.env.SEED ? 1 : 400);
  for (let seed = first; seed < first + evenings; seed++) {
    const evening = new Evening(seed, seed % 8 ? 'Sala' : TAKEAWAY, seed % 3 > 0);
    try {
      spend(evening);
    } catch (error) {
      throw new Error(`SEED=${seed}: ${evening.story.join(', ')}\n${(error as Error).message}`);
    }
  }
}

test('the bill is correct to the cent after any random series of orders, changes and payments', () => {
  drawn((evening) => {
    for (let step = 0; step < 25; step++) {
      evening.step();
      evening.check();
    }
  });
});

test('the same dishes cost the same, whether sent in one order or in several', () => {
  drawn((evening) => {
    const { random } = evening;
    const dishes = Array.from({ length: 1 + random.below(6) }, () => ({ ...evening.dish(), qty: 1 }));
    const [together, apart] = [new Evening(0), new Evening(0)];
    const send = (table: Evening, cart: OrderLine[], isGuest: boolean) => {
      const isEaten = cart.some(({ id }) => id === 'roll');
      const [seats] = formulasAt({
        menu: evening.menu,
        order: table.order,
        covers: 2,
        chosen: { Sushi: isEaten ? 2 : 0 },
        holdsUp: () => false,
      });
      const lines = table.order?.carrello ?? [];
      if (isGuest) table.sendsFromPhone(cart, { Sushi: seats!.postiEffettivi });
      else table.sendsFromTill(lines, withAll(lines, cart), 2, [seats!]);
      // A formula's next round can begin only after the last one was served.
      const carrello = table.order!.carrello.map((line) => ({ ...line, stato_kds: 'consegnato' }));
      table.store({ carrello });
    };
    const rolls = dishes.filter(({ id }) => id === 'roll');
    const all = dishes.filter((dish) => dish.id !== 'steak' && !rolls.slice(2).includes(dish));
    if (!all.length) return;
    send(together, all, random.below(2) === 1);
    for (const dish of all) send(apart, [dish], random.below(2) === 1);
    const [once, often] = [together, apart].map(({ order }) => accountOf(order!, PER_COVER).total);
    expect(often).toBe(once);
  });
});

test('changing a paid dish charges only the difference, and removing it creates a refund', () => {
  const pasta = { id: 'pasta', prezzo: 10, qty: 2, pagato_online: true };
  const varied = { ...pasta, qty: 1, prezzo: 11.5, note: 'Doppio' };
  const cases: [
    what: string,
    stored: object,
    cart: object[],
    due: number,
    surplus: number,
    online: number,
  ][] = [
    ['nothing is changed', {}, [pasta], 0, 0, 0],
    ['one of two is varied', {}, [{ ...pasta, qty: 1 }, varied], 1.5, 0, 1.5],
    ['one is taken away', {}, [{ ...pasta, qty: 1 }], 0, 10, 0],
    ['all is taken away', {}, [], 0, 20, 0],
    [
      'it was settled at the till',
      { stato_pagamento: 'pagato' },
      [{ ...pasta, qty: 1 }, varied],
      1.5,
      0,
      1.5,
    ],
  ];
  for (const [what, payment, cart, due, surplus, online] of cases) {
    const isAtTill = 'stato_pagamento' in payment;
    const line = { ...pasta, pagato_online: !isAtTill };
    const stored = orderFrom({ sala: 'Sala', coperti: 2, carrello: [line], ...payment });
    const carrello = orderFrom({ carrello: cart }).carrello.map((one) => ({
      ...one,
      pagato_online: !isAtTill,
    }));
    const opened = { carrello: stored.carrello, coperti: 2 };
    const table = { sala: 'Sala', tavolo: '1', coperti: 2, operatore: 'anna', formulas: [], customer: {} };
    const { order } = orderAfterSending({ ...table, carrello, opened, perCover: PER_COVER }, [], 5, stored);
    const account = accountOf(order, PER_COVER);
    expect([account.due, account.surplus], what).toEqual([due, surplus]);
    expect(account.covers.owed, what).toBe(0);
    expect(checkoutOf(orderFrom(order), PER_COVER, 6).importo, what).toBe(online);
    if (isAtTill) expect(account.online, what).toBe(0);
  }
});

test('dishes, formulas and cover charges that were paid online are not due again', () => {
  const lines = [
    { id: 'a', prezzo: 10, pagato_online: true },
    { id: 'b', prezzo: 4, qty: 2 },
  ];
  const cases: [order: object, total: number, paid: number, due: number][] = [
    [{ carrello: lines }, 24, 16, 8],
    [{ carrello: [lines[1]] }, 14, 0, 14],
    [
      { carrello: [], formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 25, pagato_online: true } } },
      56,
      50,
      6,
    ],
    [
      {
        carrello: [{ id: 'n', ayce_formula: 'Sushi', pagato_online: true }],
        formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 25 }, Carne: { posti: 0, prezzo_unitario: 30 } },
      },
      56,
      56,
      0,
    ],
    // One guest paid online. The seat of the second line is still to be paid at the till.
    [
      {
        carrello: [
          { id: 'n', ayce_formula: 'Sushi', posti_formula: 1, pagato_online: true },
          { id: 'n', ayce_formula: 'Sushi', posti_formula: 1 },
          { id: 'n', ayce_formula: 'Sushi' },
        ],
        formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 25, pagato_online: true } },
      },
      56,
      31,
      25,
    ],
  ];
  for (const [order, ...expected] of cases) {
    const { total, online, due } = accountOf(orderFrom({ coperti: 3, ...order }), 2);
    expect([total, online, due], JSON.stringify(order)).toEqual(expected);
  }
});

test('a new cover charge applies at once, except to guests who have already paid theirs', () => {
  const table = orderFrom({ sala: 'Sala', coperti: 2, carrello: [{ id: 'pasta', prezzo: 10 }] });
  const atTill = { ...settledAtTill(table, true, PER_COVER), stato_pagamento: 'pagato' };
  const online = {
    pagamenti: [checkoutOf(table, PER_COVER, 1)],
    pagamenti_ricevuti: [{ pagamento: '1', importo: 14 }],
  };
  const arrived = orderFrom({ ...table, ...online });
  const paidOnline = withPayments(arrived, PER_COVER, arrived);
  // Staff saved the order while the field of the cover charge was empty: the table still owes the cover charge.
  const dish = { ...table, incassato: { righe: [{ online: 10, cassa: 0 }] } };
  const slip = withPayments(orderFrom(dish), 0, orderFrom(dish));
  for (const costo_coperto of [1, 3])
    for (const [payment, owed] of [
      [{}, 10 + 2 * costo_coperto],
      [atTill, 0],
      [online, 0],
      [paidOnline, 0],
      [slip, 2 * costo_coperto],
    ] as const) {
      const order = orderFrom({ ...table, ...payment });
      const { due, surplus } = accountOf(order, coverCharge({ costo_coperto }, order));
      expect([due, surplus], JSON.stringify([costo_coperto, payment])).toEqual([owed, 0]);
    }
});

test('after payment, the cover charge is only due for guests beyond the number already paid', () => {
  const options = { costo_coperto: PER_COVER };
  const cases: [paid: number, covers: number[], due: number, surplus: number][] = [
    [4, [0, 4], 0, 0],
    [4, [0, 3], 0, 2],
    [0, [3], 6, 0],
  ];
  for (const [paid, changes, ...expected] of cases) {
    const table = orderFrom({ sala: 'Sala', coperti: paid, carrello: [{ id: 'pasta', prezzo: 10 }] });
    let order = orderFrom({
      ...table,
      ...settledAtTill(table, true, coverCharge(options, table)),
      stato_pagamento: 'pagato',
    });
    for (const coperti of changes) {
      const { sala, tavolo, carrello } = order;
      const sending = { sala, tavolo, coperti, carrello, operatore: 'anna', formulas: [], customer: {} };
      const perCover = coverCharge(options, order);
      order = orderFrom({
        ...order,
        ...orderAfterSending({ ...sending, opened: order, perCover }, [], 5, order).order,
      });
    }
    const { due, surplus } = accountOf(order, coverCharge(options, order));
    expect([due, surplus], JSON.stringify(changes)).toEqual(expected);
  }
});

test('a payment counts even if its dish was replaced or removed meanwhile', () => {
  const [pasta, pizza] = [
    { id: 'pasta', prezzo: 10 },
    { id: 'pizza', prezzo: 12.5 },
  ];
  // If the cart is empty, the payment service has no line to mark as paid: only a receipt can show the payment.
  const cases: [cart: object[], hasReceipt: boolean, due: number, surplus: number][] = [
    [[pizza], false, 2.5, 0],
    [[pizza], true, 2.5, 0],
    [[], true, 0, 10],
  ];
  for (const [cart, hasReceipt, due, surplus] of cases) {
    const table = orderFrom({ sala: 'Sala', tavolo: '1', coperti: 2, carrello: [pasta] });
    const checkout = checkoutOf(table, PER_COVER, 4.25);
    expect(checkout.importo).toBe(14);
    const sending = {
      ...{ sala: 'Sala', tavolo: '1', coperti: 2, operatore: 'anna', formulas: [], customer: {} },
      carrello: orderFrom({ carrello: cart }).carrello,
      opened: table,
      perCover: PER_COVER,
    };
    const changed = orderAfterSending(sending, [], 5, { ...table, pagamenti: [checkout] }).order;
    const [asked] = changed.pagamenti!;
    const paid = {
      ...changed,
      carrello: changed.carrello.map((line, place) => ({
        ...line,
        pagato_online: asked!.righe.includes(place),
      })),
      ...(hasReceipt && { pagamenti_ricevuti: [{ pagamento: '4.25', importo: 14 }] }),
    };
    expect(accountOf(paid, PER_COVER), JSON.stringify([cart, hasReceipt])).toMatchObject({ due, surplus });
  }
});

test('money refunded for removed seats does not pay for new ones', () => {
  const checkout = { quando: 1, importo: 50, righe: [], coperti: 0, credito: -50 };
  const table = orderFrom({
    coperti: 3,
    formula_ayce: { Sushi: { posti: 0, prezzo_unitario: 25, pagato_online: true } },
    pagamenti: [{ ...checkout, formule: { Sushi: { importo: 0, segnata: false } } }],
    pagamenti_ricevuti: [{ pagamento: '1', importo: 50 }],
  });
  // The guests paid 50 euros for seats that were removed later. Until this money is refunded, it can pay for new seats.
  const [formula] = new Evening(0).formulas(table);
  const { carrello: cart } = orderFrom({ carrello: [{ id: 'roll', ayce_formula: 'Sushi' }] });
  const sold = [{ formula: { ...formula!, postiEffettivi: 3 }, posti: 3 }];
  const order = { ...table, stato_pagamento: 'pagato' } as const;
  const phone = { sala: 'Sala', covers: 3, perCover: 0, now: 2, own: [] };
  expect(costOfCart({ ...phone, order, cart, sold, method: 'stripe' }).total).toBe(25);

  const seen = accountOf(table, 0);
  expect(seen.surplus).toBe(50);
  const left = { ...table, ...applySeenRefund(table, seen, 0) };
  const formula_ayce = { Sushi: { ...left.formula_ayce.Sushi!, posti: 2 } };
  expect(accountOf({ ...left, formula_ayce }, 0).due).toBe(50);
});

test('dishes that guests order during a refund have to be paid, but only once', () => {
  const [none, ten] = [
    { online: 0, cassa: 0 },
    { online: 0, cassa: 10 },
  ];
  for (const paid of [ten, { online: 10, cassa: 0 }]) {
    const incassato = { righe: [paid], formule: {}, coperti: none, credito: paid };
    const order = orderFrom({ carrello: [{ id: 'pasta', prezzo: 10 }], incassato });
    const { carrello } = orderFrom({ carrello: [...order.carrello, { id: 'pizza', prezzo: 12 }] });
    const more = { ...order, carrello };
    const left = { ...more, ...applySeenRefund(more, accountOf(order, 0), 0) };
    expect(accountOf(left, 0).due).toBe(12);
    expect(accountOf({ ...left, ...settledAtTill(left, true, 0) }, 0)).toMatchObject({
      due: 0,
      isPaid: true,
    });
  }
});

test('if a phone asks to pay less than its dishes cost, the rest is still owed', () => {
  const lobsters = { id: 'lobster', nome: 'Aragosta', prezzo: 45, qty: 1, pagato_online: true };
  const paid = (importo: number, more = {}) =>
    orderFrom({
      ...{
        sala: 'Sala',
        tavolo: '1',
        coperti: 1,
        operatore: '📱 Cliente QR',
        carrello: [lobsters, lobsters],
      },
      formula_ayce: { Sushi: { posti: 1, prezzo_unitario: 25 } },
      pagamenti: [{ quando: 1, importo, righe: [0, 1], formule: {}, coperti: 2, credito: 0, ...more }],
    });
  const seat = { formule: { Sushi: { importo: 25, segnata: false } } };
  const cases: [order: Order, online: number, due: number][] = [
    [paid(92), 92, 25],
    [paid(1), 1, 116],
    [paid(1, { righe: [0, 1, 1], coperti: 500 }), 1, 116],
    [paid(1, seat), 1, 116],
    [paid(117, seat), 117, 0],
  ];
  for (const [order, online, due] of cases) {
    expect(accountOf(order, PER_COVER)).toMatchObject({ online, due, isPaid: due === 0 });
    // Then the guests pay the amount due at the till.
    const settled = accountOf({ ...order, ...settledAtTill(order, true, PER_COVER) }, PER_COVER);
    expect(settled).toMatchObject({ online, cassa: due, due: 0, isPaid: true, surplus: 0 });
  }
});

test('a bill counts an absurdly high price as 0, and an absurdly high number of portions as 1', () => {
  const pasta = { id: 'pasta', nome: 'Pasta', prezzo: 10 };
  const odd = [
    { ...pasta, prezzo: 1e308 },
    { ...pasta, qty: 1e308 },
  ];
  const formula_ayce = { Sushi: { posti: 1e308, prezzo_unitario: 1e308 } };
  const account = accountOf(
    orderFrom({ coperti: 1e308, carrello: [pasta, ...odd], formula_ayce }),
    PER_COVER,
  );
  expect(account).toMatchObject({ total: 22, due: 22 });
});

test('a checkout reserves its dishes for 5 minutes, but not if its time lies far in the future', () => {
  const now = Date.UTC(2026, 2, 24, 20);
  const table = orderFrom({ sala: 'Sala', coperti: 0, carrello: [{ id: 'pasta', prezzo: 10 }] });
  const asked = checkoutOf(table, PER_COVER, now);
  const leftAfter = (quando: number) =>
    checkoutOf({ ...table, pagamenti: [{ ...asked, quando }] }, PER_COVER, now).importo;
  expect([now - MINUTE, now - 6 * MINUTE, now + 6 * MINUTE, 8e15].map(leftAfter)).toEqual([0, 10, 10, 10]);
});
