// All shapes that a workbook can hold, to choose one.

import { useStrings } from '../../../../page/strings'
import { Button, Dialog } from '../../../../page/ui'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../view/desk'
import { insertShape } from './insert'
import { outlineOf } from './shape-outline'
import './shape-dialog.css'

const words = (text: string): string[] => text.trim().split(/\s+/)

const GROUPS: [SheetsKey, string[]][] = [
  [
    'basicShapes',
    words(`rect roundRect ellipse triangle rtTriangle diamond parallelogram trapezoid pentagon hexagon octagon plus
      snip1Rect snip2SameRect snip2DiagRect snipRoundRect round1Rect round2SameRect round2DiagRect
      frame halfFrame corner diagStripe donut noSmoking blockArc pie chord teardrop foldedCorner bevel cube can
      lightningBolt heart sun moon cloud arc plaque smileyFace mathPlus leftBracket rightBracket leftBrace rightBrace`),
  ],
  [
    'arrows',
    words(`rightArrow leftArrow upArrow downArrow leftRightArrow upDownArrow quadArrow bentArrow uturnArrow
      curvedRightArrow stripedRightArrow notchedRightArrow chevron homePlate`),
  ],
  [
    'starsAndBanners',
    words(`star4 star5 star6 star7 star8 star10 star12 star16 star24 star32 irregularSeal1 irregularSeal2 ribbon ribbon2 wave doubleWave`),
  ],
  [
    'flowchart',
    words(`flowChartProcess flowChartAlternateProcess flowChartDecision flowChartPredefinedProcess flowChartInternalStorage
      flowChartDocument flowChartMultidocument flowChartTerminator flowChartPreparation flowChartManualInput flowChartManualOperation
      flowChartConnector flowChartOffpageConnector flowChartMagneticDisk flowChartMagneticDrum flowChartDisplay flowChartDelay
      flowChartOr flowChartCollate flowChartSort flowChartExtract flowChartMerge flowChartSummingJunction flowChartPunchedTape`),
  ],
  ['callouts', words('wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout cloudCallout')],
]

export function ShapeDialog({ desk, onClose }: { desk: Desk; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const pick = (shapeType: string): void => {
    onClose()
    insertShape(desk, { shapeType })
  }
  return (
    <Dialog title={t('shape')} size="large" onClose={onClose} actions={<Button onClick={onClose}>{t('cancel')}</Button>}>
      {GROUPS.map(([title, types]) => (
        <section key={title} className="shape-group" aria-label={t(title)}>
          <h3>{t(title)}</h3>
          <div>
            {types.map((type, at) => (
              <button key={type} type="button" aria-label={`${t(title)} ${at + 1}`} onClick={() => pick(type)}>
                <ShapePicture type={type} />
              </button>
            ))}
          </div>
        </section>
      ))}
    </Dialog>
  )
}

function ShapePicture({ type }: { type: string }) {
  const { fill, stroke } = outlineOf(type, 26, 20)
  return (
    <svg viewBox="-1 -1 28 22" width={28} height={22} overflow="visible" aria-hidden>
      <path d={fill} fill="currentColor" opacity={0.15} />
      <path d={stroke} fill="none" stroke="currentColor" />
    </svg>
  )
}
