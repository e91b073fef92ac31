// Everything about what is selected; about the slide when nothing is.

import { RotateCw, SlidersHorizontal } from 'lucide-react'
import type { RenderNode, RenderSlide, ShapeNode } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { ColourField, Field, FieldGroup, NumberField, PanelGroup, PanelRow } from '../../../page/ui'
import { CommandIcon, SidePanel, useStore, type Observed } from '../../shared'
import { boxOnSlide, hasText, nameOf, transformOp, type FoundNode, type Rect } from '../deck/nodes'
import { editSelected } from '../deck/text-formats'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesCommands } from '../view/commands'
import type { SlidesDesk } from '../view/desk'
import type { FormatHere } from '../view/format-here'
import { kindOf } from '../view/labels'
import { slidePalette } from '../view/palette'
import { ChartGroups } from './ChartGroups'
import { common } from './common'
import { GeometryGroup, LinkGroup, MediaGroup } from './ElementGroups'
import { SlideGroups } from './SlideGroups'
import { TableGroup } from './TableGroup'
import { TextGroup } from './TextGroup'
import './format-panel.css'

export interface FormatPanelProps {
  desk: SlidesDesk
  commands: SlidesCommands
  format: Observed<FormatHere>
  onClose: () => void
}

const ARRANGING = ['left-edges', 'middles', 'right-edges', 'tops', 'centres', 'bottoms', 'spread-across', 'spread-down', 'group'] as const
const CM_PER_PX = 2.54 / 96

export function FormatPanel({ desk, commands, format, onClose }: FormatPanelProps) {
  const t = useStrings(SLIDES_STRINGS)
  const selection = useStore(format, snapshot => snapshot.selection)
  const { slide } = desk.editor.shown ?? {}
  const [first] = selection
  const title = !first ? t('slide') : selection.length > 1 ? t('severalElements', { count: selection.length }) : t(kindOf(first.node))
  return (
    <SidePanel
      label={t('format')}
      head={
        <>
          <SlidersHorizontal aria-hidden />
          <span>{title}</span>
        </>
      }
      onClose={onClose}
    >
      {!first || !slide ? (
        <SlideGroups desk={desk} />
      ) : (
        <>
          <div className="format-arranging">
            {ARRANGING.map(name => (
              <CommandIcon key={name} command={commands[name]} />
            ))}
          </div>
          {first.node.type === 'chart' && !first.group && <ChartGroups desk={desk} name={nameOf(first.node)} />}
          {first.node.type === 'table' && <TableGroup desk={desk} />}
          {first.node.type === 'shape' && !first.node.line && first.node.presetGeometry && (
            <GeometryGroup desk={desk} preset={first.node.presetGeometry} />
          )}
          {selection.some(({ node }) => hasText(node)) && <FillGroup desk={desk} selection={selection} />}
          {selection.some(({ node }) => isOutlined(node)) && <OutlineGroup desk={desk} selection={selection} slide={slide} />}
          {selection.some(({ node }) => hasText(node)) && <TextGroup desk={desk} selection={selection} />}
          {first.node.type === 'picture' && <PictureGroup desk={desk} node={first.node} />}
          {first.node.type === 'picture' && first.node.media && <MediaGroup desk={desk} node={first.node} />}
          <PlaceGroup desk={desk} selection={selection} slide={slide} commands={commands} />
          {selection.length === 1 && !first.group && canLead(first.node) && <LinkGroup desk={desk} node={first.node} />}
        </>
      )}
    </SidePanel>
  )
}

function canLead({ type }: RenderNode): boolean {
  return type === 'shape' || type === 'text' || type === 'picture'
}

function isOutlined(node: RenderNode): node is ShapeNode {
  return node.type === 'shape' || node.type === 'text'
}

interface GroupProps {
  desk: SlidesDesk
  selection: readonly FoundNode[]
}

function FillGroup({ desk: { editor }, selection }: GroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  const fills = selection.flatMap(({ node }) => (hasText(node) ? [node.fill] : []))
  const colour = common(
    fills.map(fill => (fill.kind === 'solid' ? fill.color.slice(0, 7).toUpperCase() : fill.kind === 'none' ? null : undefined)),
  )
  const set = (fill: string): void => void editSelected(editor, { op: 'setFill', fill })
  return (
    <PanelGroup title={t('fill')}>
      <ColourField
        label={t('fill')}
        groups={slidePalette(editor, t)}
        current={colour}
        none={{ label: t('noFill'), onPick: () => set('none') }}
        onPick={set}
        onPickOther={hex => set(`#${hex}`)}
      />
    </PanelGroup>
  )
}

const EMU_PER_PT = 12_700
const NEW_LINE_PT = 1

function OutlineGroup({ desk: { editor }, selection, slide }: GroupProps & { slide: RenderSlide }) {
  const t = useStrings(SLIDES_STRINGS)
  const strokes = selection.flatMap(({ node }) => (isOutlined(node) ? [node.stroke] : []))
  const colour = common(strokes.map(stroke => stroke?.color.slice(0, 7).toUpperCase() ?? null))
  const widthPt = common(strokes.map(stroke => stroke?.widthPt))
  const set = (change: { color?: string; widthPt?: number }): void => {
    const { color = colour ?? '#000000', widthPt: points = widthPt ?? NEW_LINE_PT } = change
    void editSelected(editor, { op: 'setStroke', stroke: { color, widthEmu: Math.round(points * EMU_PER_PT) } })
  }
  return (
    <PanelGroup title={t('outline')}>
      <PanelRow>
        <FieldGroup label={t('colour')}>
          <ColourField
            label={t('outline')}
            groups={slidePalette(editor, t)}
            current={colour}
            none={{ label: t('none'), onPick: () => void editSelected(editor, { op: 'setStroke', stroke: null }) }}
            onPick={color => set({ color })}
            onPickOther={hex => set({ color: `#${hex}` })}
          />
        </FieldGroup>
        <Field label={t('width')}>
          <NumberField
            value={widthPt}
            unit="pt"
            least={0.1}
            most={100}
            step={0.5}
            onApply={points => set({ widthPt: points })}
            key={slide.scale}
          />
        </Field>
      </PanelRow>
    </PanelGroup>
  )
}

function PictureGroup({ desk: { editor }, node }: { desk: SlidesDesk; node: RenderNode & { type: 'picture' } }) {
  const t = useStrings(SLIDES_STRINGS)
  return (
    <PanelGroup title={t('picture')}>
      <Field label={t('opacity')}>
        <NumberField
          value={Math.round((node.opacity ?? 1) * 100)}
          unit="%"
          least={0}
          most={100}
          step={10}
          onApply={percent => void editSelected(editor, { op: 'setPictureOpacity', opacity: percent / 100 })}
        />
      </Field>
    </PanelGroup>
  )
}

function PlaceGroup({ desk: { editor }, selection, slide, commands }: GroupProps & { slide: RenderSlide; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  const boxes = selection.map(boxOnSlide)
  const toCm = (px: number): number => (px / slide.scale) * CM_PER_PX
  const apply = (change: Partial<Rect>, rotationDeg?: number): void =>
    void editor.editShown(shown =>
      editor.selection.map(found => transformOp(shown.id, shown.slide, found, { ...boxOnSlide(found), ...change }, rotationDeg)),
    )
  const field = (name: keyof Rect, sign: string, label: string) => (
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
        {field('w', 'W', t('width'))}
        {field('h', 'H', t('height'))}
      </PanelRow>
      <PanelRow>
        <NumberField
          sign={<RotateCw />}
          aria-label={t('rotation')}
          unit="°"
          value={common(selection.map(({ node }) => node.box.rotationDeg))}
          onApply={degrees => apply({}, degrees)}
        />
        <span className="format-arranging">
          <CommandIcon command={commands['flip-across']} />
          <CommandIcon command={commands['flip-down']} />
        </span>
      </PanelRow>
    </PanelGroup>
  )
}
