// What is selected, by its name. That of a shape opens all others.

import { ChartColumn, ChevronDown, Group, Image, Minus, Presentation, SlidersHorizontal, Square, Table, Type } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ShapeNode } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { PopoverButton } from '../../../page/ui'
import { SHAPE_NAMES, ShapeTable, isShapeType } from '../../editor'
import type { FoundNode } from '../deck/nodes'
import { editSelected } from '../deck/selected'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { kindOf } from '../desk/labels'

/**
 * Keyed by the same string keys that kindOf returns and t translates, so one value finds both icon
 * and name. A kind without an entry here would show its name alone.
 */
const ICONS = new Map<SlidesKey, ReactNode>([
  ['slide', <Presentation key="slide" aria-hidden />],
  ['shape', <Square key="shape" aria-hidden />],
  ['textBox', <Type key="textBox" aria-hidden />],
  ['line', <Minus key="line" aria-hidden />],
  ['picture', <Image key="picture" aria-hidden />],
  ['table', <Table key="table" aria-hidden />],
  ['chart', <ChartColumn key="chart" aria-hidden />],
  ['group', <Group key="group" aria-hidden />],
])

interface PanelTitleProps {
  desk: SlidesDesk
  selection: readonly FoundNode[]
  isOnLayouts: boolean
}

export function PanelTitle({ desk, selection, isOnLayouts }: PanelTitleProps) {
  const t = useStrings(SLIDES_STRINGS)
  const [first] = selection
  if (selection.length > 1) {
    return (
      <>
        <SlidersHorizontal aria-hidden />
        <span>{t('severalElements', { count: selection.length })}</span>
      </>
    )
  }
  // Nothing selected means that the panel is about the slide.
  const kind = first ? kindOf(first.node) : 'slide'
  // Only a shape that is not a line can be turned into another one, and not on layouts. Everything
  // else gets a plain name instead of the button.
  const shape = !isOnLayouts && first?.node.type === 'shape' && !first.node.line ? first.node : undefined
  // With nothing selected on a layout only the word changes; the icon stays that of a slide.
  return (
    <>
      {ICONS.get(kind)}
      {shape ? <ShapeTitle desk={desk} shape={shape} /> : <span>{t(kind === 'slide' && isOnLayouts ? 'layout' : kind)}</span>}
    </>
  )
}

/** Makes another shape of it. */
function ShapeTitle({ desk: { editor }, shape: { presetGeometry } }: { desk: SlidesDesk; shape: ShapeNode }) {
  const t = useStrings(SLIDES_STRINGS)
  // Shape names have a table of strings of their own, separate from those of the slides.
  const nameOf = useStrings(SHAPE_NAMES)
  // A geometry that isShapeType does not know, or a missing one, has no name to look up, so the
  // button falls back to the general word for a shape.
  return (
    <PopoverButton
      label={t('anotherShape')}
      button={
        <button type="button" className="format-title" aria-label={t('anotherShape')} data-tip={t('anotherShape')}>
          {isShapeType(presetGeometry) ? nameOf(presetGeometry) : t('shape')}
          <ChevronDown aria-hidden />
        </button>
      }
    >
      {close => (
        <div className="shape-choice">
          <ShapeTable
            titleOf={t}
            onPick={prst => {
              // The popover closes at once, without waiting for the edit. The new geometry goes to
              // what is selected in the editor, not to the shape that was passed in.
              close()
              void editSelected(editor, { op: 'setShapeGeometry', prst })
            }}
          />
        </div>
      )}
    </PopoverButton>
  )
}
