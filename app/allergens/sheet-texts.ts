/** Returns the icon of a sheet's category. All categories except raw materials and menus have the icon of a dish. */
export const categoryIcon = (category: string | undefined) =>
  category === 'Materia Prima' ? '🧅' : category === 'Menù Completo' ? '📜' : '🍝';
