// The columns of one document all stand at the same places. A single line that reaches out of them must not make a section of its own.

import { groupedBy } from '../../../common'
import { median, type IrPage, type IrSection } from '../layout'

/** A share of a column's width. */
const SAME_EDGE_RATIO = 0.08

/** Changes the boxes of the columns. */
export function alignColumns(pages: readonly IrPage[]): void {
  const inColumns = pages.flatMap(({ widthPt, sections = [] }) =>
    sections.flatMap(section => (section.columns.length > 1 ? { widthPt, section } : [])),
  )
  const alike = groupedBy(inColumns, ({ widthPt, section: { columns, dir } }) => [Math.round(widthPt), columns.length, dir].join())
  for (const group of alike.values()) alignAlike(group.map(({ section }) => section))
}

function alignAlike(sections: readonly IrSection[]): void {
  // Long texts tell more than short ones.
  const weighted = sections.flatMap(section => section.columns[0]!.blocks.map(() => section))
  const usual = sections[0]!.columns.map((_, index) => {
    const boxes = weighted.map(({ columns }) => columns[index]!.box)
    return { x0: median(boxes.map(box => box.x0)), x1: median(boxes.map(box => box.x1)) }
  })
  const isNear = (a: number, b: number, width: number): boolean => Math.abs(a - b) <= SAME_EDGE_RATIO * width
  for (const section of sections) {
    const isAlike = section.columns.every(({ box }, index) => {
      const { x0, x1 } = usual[index]!
      return isNear(box.x0, x0, x1 - x0) && isNear(box.x1, x1, x1 - x0)
    })
    if (!isAlike) continue
    for (const [index, { box }] of section.columns.entries()) Object.assign(box, usual[index])
    const fromLeft = section.columns.map(({ box }) => box).toSorted((a, b) => a.x0 - b.x0)
    section.gutterWidthsPt = fromLeft.slice(1).map((box, index) => box.x0 - fromLeft[index]!.x1)
  }
}
