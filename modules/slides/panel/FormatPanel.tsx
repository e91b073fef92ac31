// Everything about what is selected; about the slide when nothing is.

import { ChevronDown, Layers, Plus, RotateCw, SlidersHorizontal } from 'lucide-react'
import type { RenderNode, RenderSlide, ShapeNode } from '../../../main/slides/render/channels'
import type { RenderStroke } from '../../../main/slides/render/paints/channels'
import { useStrings } from '../../../page/strings'
import {
  ColourField,
  Dropdown,
  Field,
  FieldGroup,
  IconButton,
  MenuButton,
  NumberField,
  PanelGroup,
  PanelRow,
  PopoverButton,
} from '../../../page/ui'
import { CommandIcon, CommandItem, ShapeTable, SidePanel, useStore, type Observed } from '../../shared'
import { fillSelected } from '../deck/fills'
import { boxOnSlide, hasText, isInColumns, nameOf, transformOp, type FoundNode, type Rect } from '../deck/nodes'
import { editSelected } from '../deck/text-formats'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesCommands } from '../view/commands'
import type { SlidesDesk } from '../view/desk'
import type { FormatHere } from '../view/format-here'
import { kindOf, shapeName } from '../view/labels'
import { slidePalette } from '../view/palette'
import { ChartGroups } from './ChartGroups'
import { common } from './common'
import { EffectsGroup, isDrawn } from './EffectsGroup'
import { LinkGroup, PictureGroup } from './ElementGroups'
import { FillFields } from './FillFields'
import { SlideGroups } from './SlideGroups'
import { TableGroup } from './TableGroup'
import { ColumnText, ParagraphGroup, TextGroup } from './TextGroup'
import './format-panel.css'

export interface FormatPanelProps {
  desk: SlidesDesk
  commands: SlidesCommands
  format: Observed<FormatHere>
  onClose: () => void
}

const ARRANGING = ['left-edges', 'middles', 'right-edges', 'tops', 'centres', 'bottoms', 'spread-across', 'spread-down'] as const
const ORDERING = ['to-front', 'forward', 'backward', 'to-back'] as const
const CM_PER_PX = 2.54 / 96

export function FormatPanel({ desk, commands, format, onClose }: FormatPanelProps) {
  const t = useStrings(SLIDES_STRINGS)
  const selection = useStore(format, snapshot => snapshot.selection)
  const { slide } = desk.editor.shown ?? {}
  const [first] = selection
  const isOnLayouts = useStore(desk.editor.store, ({ parts }) => parts !== undefined)
  // The host refuses to change the rest on an element inside of a group.
  const isOnSlide = !isOnLayouts && selection.some(({ group }) => !group)
  const title = !first
    ? t(isOnLayouts ? 'layout' : 'slide')
    : selection.length > 1
      ? t('severalElements', { count: selection.length })
      : t(kindOf(first.node))
  const shape = isOnSlide && selection.length === 1 && first?.node.type === 'shape' && !first.node.line ? first.node : undefined
  return (
    <SidePanel
      label={t('format')}
      head={
        <>
          <SlidersHorizontal aria-hidden />
          {shape ? <ShapeTitle desk={desk} shape={shape} /> : <span>{title}</span>}
        </>
      }
      onClose={onClose}
    >
      {!first || !slide ? (
        isOnLayouts ? (
          <p className="format-hint">{t('selectOnLayout')}</p>
        ) : (
          <SlideGroups desk={desk} />
        )
      ) : (
        <>
          <div className="format-arranging">
            {ARRANGING.map(name => (
              <CommandIcon key={name} command={commands[name]} />
            ))}
            <MenuButton align="end" button={<IconButton size="small" icon={<Layers />} label={t('order')} />}>
              {ORDERING.map(name => (
                <CommandItem key={name} command={commands[name]} />
              ))}
            </MenuButton>
            <CommandIcon command={commands[first.node.type === 'group' ? 'ungroup' : 'group']} />
          </div>
          {first.node.type === 'chart' && isOnSlide && <ChartGroups desk={desk} node={first.node} />}
          {first.node.type === 'table' && isOnSlide && <TableGroup desk={desk} />}
          {first.node.type === 'picture' && isOnSlide && <PictureGroup desk={desk} node={first.node} />}
          {isInColumns(first) && isOnSlide && <ColumnText key={nameOf(first.node)} desk={desk} found={first} />}
          {selection.some(({ node }) => hasText(node)) && <FillGroup desk={desk} selection={selection} />}
          {selection.some(({ node }) => isDrawn(node)) && <OutlineGroup desk={desk} selection={selection} />}
          {selection.some(({ node }) => hasText(node)) && (
            <>
              {isOnSlide && <TextGroup desk={desk} selection={selection} slide={slide} />}
              {!isOnLayouts && <ParagraphGroup desk={desk} commands={commands} />}
            </>
          )}
          <PlaceGroup desk={desk} selection={selection} slide={slide} commands={commands} />
          {isOnSlide && selection.some(({ node }) => isDrawn(node)) && <EffectsGroup desk={desk} selection={selection} slide={slide} />}
          {selection.length === 1 && !isOnLayouts && <LinkGroup desk={desk} found={first} />}
        </>
      )}
    </SidePanel>
  )
}

/** Makes another shape of it. */
function ShapeTitle({ desk: { editor }, shape }: { desk: SlidesDesk; shape: ShapeNode }) {
  const t = useStrings(SLIDES_STRINGS)
  return (
    <PopoverButton
      label={t('anotherShape')}
      button={
        <button type="button" className="format-title" aria-label={t('anotherShape')} data-tip={t('anotherShape')}>
          {t(shapeName(shape))}
          <ChevronDown aria-hidden />
        </button>
      }
    >
      {close => (
        <div className="shape-choice">
          <ShapeTable
            titleOf={t}
            onPick={prst => {
              close()
              void editSelected(editor, { op: 'setShapeGeometry', prst })
            }}
          />
        </div>
      )}
    </PopoverButton>
  )
}

interface GroupProps {
  desk: SlidesDesk
  selection: readonly FoundNode[]
}

function FillGroup({ desk, selection }: GroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  const fills = selection.flatMap(({ node }) => (hasText(node) ? [node.fill] : []))
  const isSame = fills.every(fill => JSON.stringify(fill) === JSON.stringify(fills[0]))
  return (
    <PanelGroup title={t('fill')}>
      <FillFields
        desk={desk}
        label={t('fill')}
        none={t('none')}
        fill={isSame ? fills[0] : undefined}
        onPick={choice => void fillSelected(desk.editor, choice)}
      />
    </PanelGroup>
  )
}

const EMU_PER_PT = 12_700
const NEW_LINE = { color: '#17212C', widthPt: 1 }

/** By the names that files give them, and what a browser draws for a line of two pixels. */
const DASHES: readonly [string, string][] = [
  ['solid', ''],
  ['sysDot', '2 2'],
  ['sysDash', '6 2'],
  ['dash', '8 6'],
  ['lgDash', '16 6'],
  ['dashDot', '8 6 2 6'],
  ['lgDashDot', '16 6 2 6'],
  ['lgDashDotDot', '16 6 2 6 2 6'],
]

function OutlineGroup({ desk: { editor }, selection }: GroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  const strokes = selection.flatMap(({ node }): (RenderStroke | undefined)[] => (isDrawn(node) ? [node.stroke] : []))
  const colour = common(strokes.map(stroke => stroke?.color.slice(0, 7).toUpperCase() ?? null))
  const widthPt = common(strokes.map(stroke => stroke?.widthPt))
  const dash = common(strokes.map(stroke => stroke?.dashPreset ?? 'solid'))
  const set = (change: { color?: string; widthPt?: number; dash?: string }): void => {
    const { color = colour ?? NEW_LINE.color, widthPt: points = widthPt ?? NEW_LINE.widthPt, dash: dashes } = change
    const stroke = { color, widthEmu: Math.round(points * EMU_PER_PT), ...(dashes !== undefined && { dash: dashes }) }
    void editSelected(editor, { op: 'setStroke', stroke })
  }
  if (colour === null) {
    return (
      <PanelGroup
        title={t('outline')}
        aside={<IconButton size="small" icon={<Plus />} label={t('addOutline')} onClick={() => set({})} />}
      />
    )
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
          <NumberField value={widthPt} unit="pt" least={0.1} most={100} step={0.5} onApply={points => set({ widthPt: points })} />
        </Field>
      </PanelRow>
      <Field label={t('dashes')}>
        <Dropdown
          ariaLabel={t('dashes')}
          value={dash ?? ''}
          options={DASHES.map(([value, pattern], index) => ({
            value,
            label: t('dashNumber', { number: index + 1 }),
            render: (
              <svg className="format-dash" aria-hidden>
                <line x1={0} x2={120} y1={8} y2={8} strokeDasharray={pattern} />
              </svg>
            ),
          }))}
          onPick={picked => set({ dash: picked })}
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

function canTurn({ type }: RenderNode): boolean {
  return type !== 'table' && type !== 'chart'
}
