// How a text lies in its box, and how its paragraphs are set.

import { ChevronDown, ListIndentDecrease, ListIndentIncrease, PilcrowLeft } from 'lucide-react'
import { EMU_PER_CM } from '../../../main/office-graphics/geometry'
import type { RenderSlide, ShapeNode } from '../../../main/slides/render/channels'
import { textMargins } from '../../../main/slides/render/geometry'
import { decodeSymbolText } from '../../../main/office-graphics/symbols'
import { useStrings } from '../../../page/strings'
import { Dropdown, Field, FieldGroup, IconButton, NumberField, PanelGroup, PanelRow, PopoverButton, writtenNumber } from '../../../page/ui'
import { CommandIcon } from '../../editor'
import { hasText, type FoundNode } from '../deck/nodes'
import { toEmu } from '../deck/places'
import { editSelected } from '../deck/selected'
import { indent, setParagraphs } from '../editing/text-formats'
import { useParagraph } from '../desk/use-details'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesCommands } from '../commands/commands'
import type { SlidesDesk } from '../desk/desk'
import { AnchorField } from './AnchorField'
import { common } from '../desk/common'

/**
 * The first of each pair is the `autofit` value that is read and written, the second its text. A
 * text without one is shown as 'none'.
 */
const WHEN_TOO_LONG: [string, SlidesKey][] = [
  ['none', 'keepSize'],
  ['shrink', 'shrinkText'],
  ['resize', 'growBox'],
]

const DIRECTIONS: [string, SlidesKey][] = [
  ['horz', 'across'],
  ['vert', 'downwards'],
  ['vert270', 'upwards'],
  ['eaVert', 'inColumns'],
  ['wordArtVert', 'letterByLetter'],
]

type Side = 'l' | 'r' | 't' | 'b'

/**
 * The order matters: marginText takes its values as left, right, top, bottom.
 */
const SIDES: [Side, SlidesKey][] = [
  ['l', 'left'],
  ['r', 'right'],
  ['t', 'top'],
  ['b', 'bottom'],
]

interface TextGroupProps {
  desk: SlidesDesk
  selection: readonly FoundNode[]
  slide: RenderSlide
}

/**
 * Reads from those selected elements that can hold text, and writes through editSelected, so one
 * pick applies to the selection and not to a single box.
 */
export function TextGroup({ desk: { editor }, selection, slide }: TextGroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  // An element that can hold text but has none yet stays in as undefined, and the fields below
  // then count it with the defaults 'top', 'none' and 'horz'.
  const texts = selection.flatMap(({ node }) => (hasText(node) ? [(node as ShapeNode).text] : []))
  const set = (props: object): void => void editSelected(editor, { op: 'setTextBodyProps', props })
  const margins = selection.flatMap(({ node }) => (hasText(node) ? [marginsOf(node, slide)] : []))
  const marginOf = (side: Side): number | undefined => common(margins.map(sides => sides?.[side]))
  // A dropdown for one property of the text body. If the elements share no value, it gets one that
  // none of the rows has.
  const choice = (label: SlidesKey, value: string | undefined, rows: [string, SlidesKey][], apply: (value: string) => void) => (
    <Field label={t(label)}>
      <Dropdown
        ariaLabel={t(label)}
        value={value ?? ''}
        options={rows.map(([one, key]) => ({ value: one, label: t(key) }))}
        onPick={apply}
      />
    </Field>
  )
  // Only the side that was changed goes into `insets`, so the other three keep their values even
  // where the elements differ. 0.25 cm are written as 90000 EMU.
  return (
    <PanelGroup title={t('text')}>
      <PanelRow>
        <AnchorField
          value={common(texts.map(text => text?.anchor ?? 'top'))}
          onPick={anchor => void editSelected(editor, { op: 'setTextAnchor', anchor })}
        />
        <FieldGroup label={t('margins')}>
          <PopoverButton
            label={t('margins')}
            button={
              <button type="button" className="ui-dropdown-button" aria-label={t('margins')}>
                <span className="ui-dropdown-value" dir="auto">
                  {marginText(SIDES.map(([side]) => marginOf(side)))}
                </span>
                <ChevronDown aria-hidden />
              </button>
            }
          >
            {() => (
              <div className="format-margins">
                {SIDES.map(([side, key]) => (
                  <Field key={side} label={t(key)}>
                    <NumberField
                      value={marginOf(side)}
                      unit="cm"
                      least={0}
                      most={20}
                      step={0.1}
                      onApply={value => set({ insets: { [side]: Math.round(value * EMU_PER_CM) } })}
                    />
                  </Field>
                ))}
              </div>
            )}
          </PopoverButton>
        </FieldGroup>
      </PanelRow>
      {choice('tooLong', common(texts.map(text => text?.autofit ?? 'none')), WHEN_TOO_LONG, autofit => set({ autofit }))}
      {choice('textDirection', common(texts.map(text => text?.vert ?? 'horz')), DIRECTIONS, vert => set({ vert }))}
    </PanelGroup>
  )
}

/** In cm. What the outline takes for itself, such as that of an ellipse, does not count. */
function marginsOf({ text, presetGeometry, adjust, box }: ShapeNode, slide: RenderSlide): Record<Side, number> | undefined {
  if (!text) return undefined
  // Gives nothing for some outlines, which then count as taking 0.
  const taken = textMargins(presetGeometry, box.w, box.h, adjust)
  // The drawn insets include what the outline takes: of 30 px with 20 taken by an ellipse, 10 px
  // are the margin. Without this the field would show more than was set.
  const cm = (side: Side): number => Math.round((toEmu(text.insets[side] - (taken?.[side] ?? 0), slide) / EMU_PER_CM) * 100) / 100
  return { l: cm('l'), r: cm('r'), t: cm('t'), b: cm('b') }
}

/**
 * Sums up the four margins for the button. Four equal ones give a single number; 0.25 at the left
 * and right with 0.13 at the top and bottom give two, joined by "×".
 */
function marginText([left, right, top, bottom]: (number | undefined)[]): string {
  // Checking left and top for undefined is enough, since a missing right or bottom then differs
  // from its partner. Unequal partners give only a dash; the popover shows each side.
  if (left === undefined || top === undefined || left !== right || top !== bottom) return '–'
  const width = writtenNumber(left, 2)
  return left === top ? `${width} cm` : `${width} × ${writtenNumber(top, 2)} cm`
}

const BULLETS = ['•', '–', '▪', '➢', '✓']
/**
 * Also the keys under which the commands are looked up.
 */
const LOOKS = ['strike', 'superscript', 'subscript'] as const

/** The formats of the paragraphs in which the selection lies, or of all in the selected elements. */
export function ParagraphGroup({ desk, commands }: { desk: SlidesDesk; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  const paragraph = useParagraph(desk)
  // Without a paragraph the defaults apply: read from left to right, aligned left, no bullet.
  const {
    bullet,
    lineHeight,
    lineExact,
    spaceBefore,
    spaceBeforePct,
    spaceAfter,
    spaceAfterPct,
    rtl = false,
    align = 'left',
  } = paragraph ?? {}
  // Either 'none', the sign itself, or 'number' for every type that is neither. A bullet of type
  // 'char' that names no sign counts as '•'.
  const bulletNow = !bullet || bullet.type === 'none' ? 'none' : bullet.type === 'char' ? (bullet.char ?? '•') : 'number'
  // Many signs stand at positions of fonts for symbols, which no other font has.
  const shownSign = (sign: string): string => (sign === bulletNow && decodeSymbolText(bullet?.font, sign)) || sign
  // A sign in use that is not in BULLETS is added, so that the dropdown can show it. The limit of
  // 2 keeps the words 'none' and 'number' out of the signs, yet lets through a character made of
  // two UTF-16 units. The Set drops a sign that is already offered.
  const bullets = [
    { value: 'none', label: t('none') },
    { value: 'number', label: '1. 2. 3.' },
    ...[...new Set([...BULLETS, ...(bulletNow.length <= 2 ? [bulletNow] : [])])].map(sign => ({ value: sign, label: shownSign(sign) })),
  ]
  /** Lines that began at the edge where one started to read go on doing so. */
  const turnAround = (): void => {
    // The edge at which lines start now, and the one at which they start after the turn.
    const [start, end] = rtl ? (['right', 'left'] as const) : (['left', 'right'] as const)
    // Text aligned left that reads from left to right becomes aligned right; centred text keeps
    // its alignment, as `align` is then not sent.
    setParagraphs(desk, { rtl: !rtl, ...(align === start && { align: end }) })
  }
  // Percentages step by 10, points by 1.
  const spacing = (label: SlidesKey, value: number | undefined, unit: string, most: number, apply: (value: number) => void) => (
    <Field label={t(label)}>
      <NumberField value={value} unit={unit} least={0} most={most} step={unit === '%' ? 10 : 1} decimals={1} onApply={apply} />
    </Field>
  )
  // A spacing held in another way, such as an exact line height or a space before in percent,
  // leaves its field empty, so that no default is shown that does not apply. Only if nothing is
  // set do 100 % and 0 pt appear. In the list, 'none' and 'number' are sent as the bullet itself,
  // a sign as 'char' together with the sign.
  return (
    <PanelGroup title={t('paragraph')}>
      <div className="format-icons">
        {LOOKS.map(name => (
          <CommandIcon key={name} command={commands[name]} />
        ))}
        <IconButton size="small" icon={<ListIndentDecrease />} label={t('levelUp')} shortcut="Shift+Tab" onClick={() => indent(desk, -1)} />
        <IconButton size="small" icon={<ListIndentIncrease />} label={t('levelDown')} shortcut="Tab" onClick={() => indent(desk, 1)} />
        <IconButton size="small" icon={<PilcrowLeft />} label={t('rightToLeft')} aria-pressed={rtl} onClick={turnAround} />
      </div>
      <PanelRow>
        {spacing('lineSpacing', lineHeight ?? (lineExact ? undefined : 100), '%', 1000, lineSpacingPct =>
          setParagraphs(desk, { lineSpacingPct }),
        )}
        {spacing('spaceBefore', spaceBefore ?? (spaceBeforePct ? undefined : 0), 'pt', 1000, spaceBeforePt =>
          setParagraphs(desk, { spaceBeforePt }),
        )}
        {spacing('spaceAfter', spaceAfter ?? (spaceAfterPct ? undefined : 0), 'pt', 1000, spaceAfterPt =>
          setParagraphs(desk, { spaceAfterPt }),
        )}
      </PanelRow>
      <Field label={t('listSign')}>
        <Dropdown
          ariaLabel={t('listSign')}
          value={bulletNow}
          options={bullets}
          onPick={sign =>
            setParagraphs(desk, sign === 'none' || sign === 'number' ? { bullet: sign } : { bullet: 'char', bulletChar: sign })
          }
        />
      </Field>
    </PanelGroup>
  )
}
