/** The pictogram of a category; what is no raw material and no menu is a dish. */
export const categoryIcon = (category: string | undefined) =>
  category === 'Materia Prima' ? '🧅' : category === 'Menù Completo' ? '📜' : '🍝';
