// The browser answers a promise where the types of TypeScript still say nothing: an effect that hands it back ends its page, since React
// calls what it gets. With these it does not compile.

interface Element {
  scrollIntoView(place?: boolean | ScrollIntoViewOptions): unknown
  scroll(place?: ScrollToOptions): unknown
  scroll(x: number, y: number): unknown
  scrollTo(place?: ScrollToOptions): unknown
  scrollTo(x: number, y: number): unknown
  scrollBy(place?: ScrollToOptions): unknown
  scrollBy(x: number, y: number): unknown
}
