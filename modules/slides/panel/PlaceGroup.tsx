/*
 * Shows where the selected elements lie, how large they are and how far they are turned, and
 * writes back what is entered. Boxes come from boxOnSlide in pixels of the drawn slide, are turned
 * into centimetres for the fields, and go back by the inverse sum. Edits reach moveSelected as a
 * function, so that each element's new box starts from its own old one.
 */
import { MoveHorizontal, MoveVertical, RotateCw } from 'lucide-react'
import type { ReactNode } from 'react'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { NumberField, PanelGroup, PanelRow } from '../../../page/ui'
import { CommandIcon } from '../../editor'
import { boxOnSlide, canTurn, type FoundNode } from '../deck/nodes'
import type { Rect } from '../deck/places'
import { moveSelected } from '../deck/selected'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesCommands } from '../commands/commands'
import type { SlidesDesk } from '../desk/desk'
import { common } from '../desk/common'

/**
 * CSS counts 96 pixels to the inch, and an inch is 2.54 cm.
 */
const CM_PER_PX = 2.54 / 96

interface PlaceGroupProps {
  desk: SlidesDesk
  selection: readonly FoundNode[]
  slide: RenderSlide
  commands: SlidesCommands
}

export function PlaceGroup({ desk: { editor }, selection, slide, commands }: PlaceGroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  const boxes = selection.map(boxOnSlide)
  // The scale has to come out first: at a scale of 0.5, 48 px stand for 96 px, thus 2.54 cm.
  const toCm = (px: number): number => (px / slide.scale) * CM_PER_PX
  const apply = (change: Partial<Rect>, rotationDeg?: number): void =>
    void moveSelected(editor, found => ({ box: changed(found, change), rotationDeg }))
  // Sizes stop at 0, while a position may be negative, left of or above the slide.
  const field = (name: keyof Rect, sign: ReactNode, label: string) => (
    <NumberField
      sign={sign}
      aria-label={label}
      unit="cm"
      step={0.1}
      least={name === 'w' || name === 'h' ? 0 : undefined}
      value={common(boxes.map(box => toCm(box[name])))}
      onApply={cm => apply({ [name]: (cm / CM_PER_PX) * slide.scale })}
    />
  )
  return (
    <PanelGroup title={t('positionAndSize')}>
      <PanelRow>
        {field('x', 'X', 'X')}
        {field('y', 'Y', 'Y')}
      </PanelRow>
      <PanelRow>
        {field('w', <MoveHorizontal />, t('width'))}
        {field('h', <MoveVertical />, t('height'))}
      </PanelRow>
      {selection.some(({ node }) => canTurn(node)) && (
        <PanelRow>
          <NumberField
            sign={<RotateCw />}
            aria-label={t('rotation')}
            unit="°"
            value={common(selection.map(({ node }) => node.box.rotationDeg))}
            onApply={degrees => apply({}, degrees)}
          />
          <span className="format-icons">
            <CommandIcon command={commands['flip-across']} />
            <CommandIcon command={commands['flip-down']} />
          </span>
        </PanelRow>
      )}
    </PanelGroup>
  )
}

/** Pictures are not stretched: their other side follows. */
function changed(found: FoundNode, change: Partial<Rect>): Rect {
  const box = boxOnSlide(found)
  const { w = box.w, h = box.h } = change
  // A side of 0 has no proportion to keep and would be divided by below.
  if (found.node.type !== 'picture' || box.w === 0 || box.h === 0) return { ...box, ...change }
  // The side that was not changed cancels out. A picture of 200 × 100 with w = 300 gets h = 300 *
  // 100 / 200 = 150; with h = 50 it gets w = 200 * 50 / 100 = 100.
  return { ...box, ...change, w: (w * h) / box.h, h: (w * h) / box.w }
}
