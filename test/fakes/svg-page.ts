// Gives a test the context that printed sheets are drawn with, in a real browser.

import { SvgContext } from '../../modules/sheets/features/printing/svg-context'

declare global {
  var printedContext: () => SvgContext
}

globalThis.printedContext = () => new SvgContext()
