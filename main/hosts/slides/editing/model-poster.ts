// What stands on a slide for a 3D model, here and in programs that show none: a cube with the name of the file.

import { escapeXmlText } from '../../../office-graphics/xml'
import { drawPdfPages } from '../../../pdf/drawn-pages'
import type { SlidesContext } from '../context'

const SIDE_INCHES = 4
const DOTS_PER_POINT = 2

export async function drawModelPoster({ shell }: SlidesContext, fileName: string): Promise<Uint8Array> {
  const paper = { width: SIDE_INCHES, height: SIDE_INCHES }
  const pdf = await shell.runtime.printing.toPdf(posterHtml(fileName), { paper })
  const [picture] = await drawPdfPages(pdf, DOTS_PER_POINT)
  return picture!
}

function posterHtml(fileName: string): string {
  return `<!doctype html><meta charset="utf-8"><style>
@page { size: ${SIDE_INCHES}in; margin: 0 }
body { margin: 0; box-sizing: border-box; height: ${SIDE_INCHES}in; padding: 0.3in; display: grid; align-content: center; justify-items: center;
  gap: 0.2in; background: #eef1f6; color: #17324f; font: 0.2in sans-serif; text-align: center; overflow-wrap: anywhere }
</style><svg width="150" viewBox="0 0 20 22" fill="none" stroke="currentColor" stroke-linejoin="round">
<path d="M10 1l9 5v10l-9 5-9-5V6zM1 6l9 5 9-5M10 11v10"/></svg>${escapeXmlText(fileName)}`
}
