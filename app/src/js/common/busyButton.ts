/** Says on a button that its work goes on, and takes no second press meanwhile. */
export async function whileBusy<T>(button: HTMLButtonElement, caption: string, work: () => Promise<T>): Promise<T> {
  const usual = button.innerHTML;
  button.disabled = true;
  button.textContent = caption;
  try {
    return await work();
  } finally {
    button.innerHTML = usual;
    button.disabled = false;
  }
}
