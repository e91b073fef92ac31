// Pictures of preset shapes, to choose one.

import type { KeyboardEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { placeAfterKey } from '../../../page/ui'
import { SHAPE_NAMES, type ShapeType } from './names'
import { outlineOf } from './shape-outline'
import './shape-table.css'

export type ShapeGroup = 'basicShapes' | 'arrows' | 'starsAndBanners' | 'flowchart' | 'callouts'

/**
 * Splits at any run of white space, so the lists below may break their lines freely; without
 * `trim`, a space at either end would give an empty type. The cast hides misspelt types from the
 * compiler.
 */
const types = (text: string) => text.trim().split(/\s+/) as ShapeType[]

/**
 * Groups and shapes are shown in this order. A type may stand only once in its group, where it is
 * the React key, and the first of each group is the one that Tab reaches.
 */
const GROUPS: [ShapeGroup, ShapeType[]][] = [
  [
    'basicShapes',
    types(`rect roundRect ellipse triangle rtTriangle diamond parallelogram trapezoid pentagon hexagon octagon plus
      snip1Rect snip2SameRect snip2DiagRect snipRoundRect round1Rect round2SameRect round2DiagRect
      frame halfFrame corner diagStripe donut noSmoking blockArc pie chord teardrop foldedCorner bevel cube can
      lightningBolt heart sun moon cloud arc plaque smileyFace mathPlus leftBracket rightBracket leftBrace rightBrace`),
  ],
  [
    'arrows',
    types(`rightArrow leftArrow upArrow downArrow leftRightArrow upDownArrow quadArrow bentArrow uturnArrow
      curvedRightArrow stripedRightArrow notchedRightArrow chevron homePlate`),
  ],
  [
    'starsAndBanners',
    types(`star4 star5 star6 star7 star8 star10 star12 star16 star24 star32 irregularSeal1 irregularSeal2 ribbon ribbon2 wave doubleWave`),
  ],
  [
    'flowchart',
    types(`flowChartProcess flowChartAlternateProcess flowChartDecision flowChartPredefinedProcess flowChartInternalStorage
      flowChartDocument flowChartMultidocument flowChartTerminator flowChartPreparation flowChartManualInput flowChartManualOperation
      flowChartConnector flowChartOffpageConnector flowChartMagneticDisk flowChartMagneticDrum flowChartDisplay flowChartDelay
      flowChartOr flowChartCollate flowChartSort flowChartExtract flowChartMerge flowChartSummingJunction flowChartPunchedTape`),
  ],
  ['callouts', types('wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout cloudCallout')],
]

export function ShapeTable({ titleOf, onPick }: { titleOf: (group: ShapeGroup) => string; onPick: (type: string) => void }) {
  const nameOf = useStrings(SHAPE_NAMES)
  return GROUPS.map(([group, shapes]) => {
    const title = titleOf(group)
    return (
      <section key={group} className="shape-group" aria-label={title}>
        <h3>{title}</h3>
        <div onKeyDown={walk}>
          {shapes.map((type, index) => (
            <button
              key={type}
              type="button"
              tabIndex={index === 0 ? 0 : -1}
              aria-label={nameOf(type)}
              data-tip={nameOf(type)}
              onClick={() => onPick(type)}
            >
              <ShapePicture type={type} />
            </button>
          ))}
        </div>
      </section>
    )
  })
}

/** Each group is one stop of the Tab key. */
function walk(event: KeyboardEvent<HTMLDivElement>): void {
  // The buttons must stay direct children of the element that listens: their place among them is
  // their index in `shapes`.
  const shapes = [...event.currentTarget.children] as HTMLElement[]
  // How many shapes fit in a row is left to the layout, so those as high up as the first are
  // counted at each key press. When the 14 arrows wrap after 8, that gives 8 columns, and the
  // second row holds 6.
  const columns = shapes.filter(({ offsetTop }) => offsetTop === shapes[0]!.offsetTop).length
  const next = placeAfterKey(event, shapes.indexOf(event.target as HTMLElement), shapes.length, columns)
  // A key that leads nowhere keeps its usual effect.
  if (next === undefined) return
  event.preventDefault()
  // Only the focus moves. `tabIndex` stays as it was rendered, so Tab enters a group at its first
  // shape again.
  shapes[next]!.focus()
}

function ShapePicture({ type }: { type: string }) {
  // The view box leaves one unit around the outline of 26 × 20, hence 28 × 22, because half of the
  // stroke's width lies outside the path. Filling and stroke are separate paths, since some shapes
  // have lines that enclose nothing to fill.
  const { fill, stroke } = outlineOf(type, 26, 20)
  return (
    <svg viewBox="-1 -1 28 22" width={28} height={22} overflow="visible" aria-hidden>
      <path d={fill} fill="currentColor" opacity={0.15} />
      <path d={stroke} fill="none" stroke="currentColor" />
    </svg>
  )
}
