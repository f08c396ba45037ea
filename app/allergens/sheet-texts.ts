/** The icon of a category. Anything but a raw material or a menu is a dish. */
export const categoryIcon = (category: string | undefined) =>
  category === 'Materia Prima' ? '🧅' : category === 'Menù Completo' ? '📜' : '🍝';
