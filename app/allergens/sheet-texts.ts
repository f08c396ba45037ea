/** Returns a category's icon. All except raw materials and menus count as dishes. */
export const categoryIcon = (category: string | undefined) =>
  category === 'Materia Prima' ? '🧅' : category === 'Menù Completo' ? '📜' : '🍝';
