// A line around the pages is a property of their sections.

import type { SectionSettings } from '../../docx'
import { framePicture, type IrPage, type PageFrame } from '../layout'

/** From the edge of the page, as far as programs put it. */
const MOST_SPACE_PT = 31

/** Around all pages, or around the first one only. */
export function pageBorderOf([first, ...others]: readonly IrPage[]): Pick<SectionSettings, 'pageBorder' | 'pageBorderProps'> {
  const { frame } = first ?? {}
  const count = others.filter(page => page.frame).length
  if (!frame || (count > 0 && count < others.length)) return {}
  return {
    pageBorder: true,
    pageBorderProps: {
      ...(count < others.length && { display: 'firstPage' }),
      offsetFrom: 'page',
      spacePt: Math.min(MOST_SPACE_PT, Math.round(spaceOf(frame, first!))),
      widthPt: frame.widthPt,
      color: frame.color,
    },
  }
}

/** Where they are no border of the whole document. */
export function drawFrames(pages: readonly IrPage[]): void {
  for (const page of pages) if (page.frame) page.bgPanels = [...(page.bgPanels ?? []), framePicture(page.frame)]
}

function spaceOf({ box }: PageFrame, { widthPt, heightPt }: IrPage): number {
  return Math.max(0, Math.min(box.x0, box.y0, widthPt - box.x1, heightPt - box.y1))
}
