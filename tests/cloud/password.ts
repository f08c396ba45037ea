/** The password of every account in these tests. */
export const PASSWORD = 'correct horse';
