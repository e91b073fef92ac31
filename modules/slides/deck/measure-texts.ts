import type { SlidesApi } from '../../../bridge'
import { measureTexts } from '../../../main/fonts/page-measuring'

/** The host lays texts out, but some scripts only a browser can measure. */
export function answerMeasuring(api: SlidesApi): void {
  const source = { list: () => api.listPrivateFonts(), data: (id: string) => api.readPrivateFont(id) }
  api.answerMeasureTexts(texts => measureTexts(texts, source))
}
