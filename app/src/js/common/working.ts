/** Shows on a button what it does, and takes no second press until that is done. */
export async function working<T>(button: HTMLButtonElement, words: string, work: Promise<T>): Promise<T> {
  const label = button.innerHTML;
  const hadKeys = button === document.activeElement;
  button.disabled = true;
  button.textContent = words;
  try {
    return await work;
  } finally {
    button.innerHTML = label;
    button.disabled = false;
    // A button that can't be pressed loses the keys. They go back to it unless somebody has them elsewhere by now.
    if (hadKeys && document.activeElement === document.body) button.focus();
  }
}
