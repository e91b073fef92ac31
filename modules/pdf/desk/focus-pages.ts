/** Keys go to the pages again. */
export function focusPages(): void {
  document.querySelector<HTMLElement>('.pdf-column')?.focus({ preventScroll: true })
}
