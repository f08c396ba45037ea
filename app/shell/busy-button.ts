/** Shows on a button that its work goes on, and takes no second press until it has ended. */
export async function whileButtonWorks(button: HTMLButtonElement, says: string, work: () => Promise<void>) {
  if (button.disabled) return;
  const label = [...button.childNodes];
  button.replaceChildren(says);
  button.disabled = true;
  button.ariaBusy = 'true';
  try {
    await work();
  } finally {
    button.replaceChildren(...label);
    button.disabled = false;
    button.ariaBusy = null;
  }
}
