/** € 8.50 */
export const euro = (amount: number) => `€ ${amount.toFixed(2)}`;

/** Within a text: +€0.50 */
export const tightEuro = (amount: number) => `€${amount.toFixed(2)}`;
