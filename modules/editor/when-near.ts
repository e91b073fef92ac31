const NEAR = '800px'

/** Calls once the element comes near what the user sees. Answers what ends the waiting. */
export function whenNear(element: Element, run: () => void): () => void {
  const observer = new IntersectionObserver(
    entries => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return
      observer.disconnect()
      run()
    },
    // In what scrolls in the document, too.
    { root: document, rootMargin: NEAR, scrollMargin: NEAR } as IntersectionObserverInit,
  )
  observer.observe(element)
  return () => observer.disconnect()
}
