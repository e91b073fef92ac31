// Hands out the space before each piece while a page is written.

import type { FlowItem } from './flow-items'
import { flowHeightPt, measuredSpacingPt, overhangPt, type PageBudget } from './height-budget'
import type { ColumnEdges } from './indents'
import type { IrSection } from '../layout'

/** A smaller gap at the top of a later column is no intention. */
const COLUMN_LEAD_MIN_PT = 24

export class SpacingMeter {
  readonly #budget: PageBudget
  #section?: IrSection
  #leadFundPt: number
  #overhangPt = 0
  /** The height of the sections that are written. */
  #pagePt = 0
  #tallestPt = 0
  #columnPt = 0
  #isAtColumnTop = false

  constructor(budget: PageBudget) {
    this.#budget = budget
    this.#leadFundPt = budget.leadFundPt
  }

  beginSection(section: IrSection): void {
    this.#pagePt += this.#tallestPt
    this.#tallestPt = 0
    this.#section = section
  }

  /** `isPinned`: a break stands before it. */
  beginColumn(isPinned: boolean): void {
    this.#columnPt = 0
    this.#isAtColumnTop = isPinned
  }

  /** Never pushes a piece off the page. */
  spacingBefore(item: FlowItem, column: ColumnEdges): number {
    const { usablePt, heightScale } = this.#budget
    const heightPt = flowHeightPt(item, column, heightScale)
    const wantedPt = this.#wantedPt(item) + this.#leadFundPt + this.#columnLeadPt(item)
    const spacingPt = Math.max(0, Math.min(wantedPt, usablePt - this.#pagePt - this.#columnPt - heightPt))
    this.#leadFundPt = 0
    this.#overhangPt = overhangPt(item)
    this.#isAtColumnTop = false
    this.#columnPt += spacingPt + heightPt
    this.#tallestPt = Math.max(this.#tallestPt, this.#columnPt)
    return spacingPt
  }

  #wantedPt(item: FlowItem): number {
    return measuredSpacingPt(item, this.#overhangPt) * this.#budget.spacingScale
  }

  #columnLeadPt({ box }: FlowItem): number {
    const leadPt = this.#isAtColumnTop && this.#section ? this.#section.box.y1 - box.y1 : 0
    return leadPt >= COLUMN_LEAD_MIN_PT ? leadPt * this.#budget.heightScale : 0
  }
}
