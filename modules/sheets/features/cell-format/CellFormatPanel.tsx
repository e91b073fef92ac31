// The look of the selected cells, as far as the toolbar has no place for it.

import {
  AlignVerticalJustifyCenter,
  AlignVerticalJustifyEnd,
  AlignVerticalJustifyStart,
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  Square,
  Subscript,
  Superscript,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import type { BORDER_STYLES, WorkbookStyleEdit } from '../../../../main/xlsx/contract'
import { useStrings } from '../../../../page/strings'
import {
  AppliedText,
  Checkbox,
  ColourField,
  Dropdown,
  Field,
  FieldGroup,
  IconButton,
  NumberField,
  Option,
  PanelGroup,
  PanelRow,
  Segments,
} from '../../../../page/ui'
import { useStore } from '../../../editor'
import { applyStyle, setBorders, type BorderChoice } from '../../editing/formats'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../desk/desk'
import { kindOfFormat, numberFormats, shownFormat, typedFormat } from './number-formats'
import { usePalette } from '../theme/theme-palette'
import { mayChange } from '../change'
import { BorderIcon } from './BorderIcon'
import { raiseText, raisedRuns } from './raise-text'

/**
 * Taken from the list in the contract, so a style that is dropped there fails to compile in
 * `LINES`.
 */
type LineStyle = (typeof BORDER_STYLES)[number]

/**
 * Each row holds the value for the style, the key of its label and its icon. `as const` keeps the
 * values literal, so a pick has the type that `applyStyle` wants and not just `string`.
 */
const ACROSS = [
  ['left', 'alignLeft', AlignLeft],
  ['center', 'alignCentre', AlignCenter],
  ['right', 'alignRight', AlignRight],
  ['justify', 'justify', AlignJustify],
] as const
/**
 * A cell without a vertical alignment counts as "bottom", so that segment is shown as chosen.
 * Across there is no such default: without a value no segment is marked.
 */
const DOWN = [
  ['top', 'alignTop', AlignVerticalJustifyStart],
  ['center', 'alignMiddle', AlignVerticalJustifyCenter],
  ['bottom', 'alignBottom', AlignVerticalJustifyEnd],
] as const
/**
 * `satisfies` checks the names but keeps them literal. The labels depend on that: `line-${value}`
 * has to be a known key, so a new line style also needs a string of that name.
 */
const LINES = ['thin', 'medium', 'thick', 'dashed', 'dotted', 'double', 'hair'] as const satisfies readonly LineStyle[]
/**
 * The order is that of the buttons. "none" gets an icon of its own, as the drawn one marks the
 * edges that receive a line.
 */
const BORDERS: [BorderChoice, SheetsKey][] = [
  ['all', 'bordersAll'],
  ['outer', 'aroundSelection'],
  ['inner', 'bordersInner'],
  ['top', 'borderTop'],
  ['bottom', 'borderBottom'],
  ['left', 'borderLeft'],
  ['right', 'borderRight'],
  ['none', 'bordersNone'],
]
/**
 * The names serve twice: as keys of the labels and as the `vertAlign` values with which the runs
 * of text are compared.
 */
const RAISED = [
  ['superscript', Superscript],
  ['subscript', Subscript],
] as const
/** Clockwise angles count on from here in files. */
const CLOCKWISE = 90

export function CellFormatPanel({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  // The controls keep no copy of the style. They show what the store tells of the selection, and a
  // change comes back to them through it.
  const { style } = useStore(desk.format, snapshot => snapshot)
  // Built again only for another editor or another language, as the labels in the list are
  // translated.
  const formats = useMemo(() => numberFormats(editor, t), [editor, t])
  // The controls of this component all write through here, and each passes only the properties it
  // changes, so the others of the selected cells are left alone.
  const apply = (change: WorkbookStyleEdit): void => {
    // The permission is asked before a turn is taken. The change itself waits for its turn, so it
    // comes after keys and pastes that are still at work.
    if (mayChange(desk)) desk.turns.take(() => applyStyle(editor, change))
  }
  // A cell without a format counts as "General". The text field shows that word in the user's
  // language, and takes the same word or an empty text back as "General".
  const code = style.numberFormat ?? 'General'
  // "other" joins the list only while the cell's code is none of those offered. Picking it finds
  // no code in `formats`, so the present one is applied again and nothing is lost.
  const kind = kindOfFormat(code, formats)
  // Upward angles are stored as they are, clockwise ones as 90 plus the angle. A stored 120 is
  // shown as 90 - 120 = -30, and a typed -30 is stored as 90 + 30 = 120. Both directions have to
  // change together.
  const { textRotation = 0 } = style
  // Two checkboxes need care. Cells are locked unless their style says `unlocked`, so that box
  // shows the opposite of the property. Clearing the double underline writes `underline: false`,
  // which leaves no line at all and does not go back to a single one.
  return (
    <>
      <PanelGroup title={t('numberFormat')}>
        <PanelRow>
          <Dropdown
            ariaLabel={t('numberFormat')}
            value={kind}
            options={kind === 'other' ? [...formats, { value: 'other', label: t('otherFormat') }] : formats}
            onPick={picked => apply({ numberFormat: formats.find(one => one.value === picked)?.code ?? code })}
          />
          <AppliedText
            aria-label={t('ownFormat')}
            dir="ltr"
            maxLength={255}
            value={code === 'General' ? t('general') : shownFormat(code)}
            onApply={text => apply({ numberFormat: ['', t('general')].includes(text.trim()) ? 'General' : typedFormat(text) })}
          />
        </PanelRow>
      </PanelGroup>
      <PanelGroup title={t('alignment')}>
        <PanelRow>
          <Segments
            label={t('alignment')}
            value={ACROSS.find(([value]) => value === style.horizontalAlignment)?.[0]}
            options={ACROSS.map(([value, key, Icon]) => ({ value, label: t(key), icon: <Icon /> }))}
            onPick={horizontalAlignment => apply({ horizontalAlignment })}
          />
          <Segments
            label={t('verticalAlignment')}
            value={DOWN.find(([value]) => value === (style.verticalAlignment ?? 'bottom'))?.[0]}
            options={DOWN.map(([value, key, Icon]) => ({ value, label: t(key), icon: <Icon /> }))}
            onPick={verticalAlignment => apply({ verticalAlignment })}
          />
        </PanelRow>
        <PanelRow>
          <Field label={t('rotation')}>
            <NumberField
              value={textRotation > CLOCKWISE ? CLOCKWISE - textRotation : textRotation}
              unit="°"
              least={-90}
              most={90}
              step={5}
              decimals={0}
              onApply={angle => apply({ textRotation: angle < 0 ? CLOCKWISE - angle : angle })}
            />
          </Field>
          <Field label={t('indent')}>
            <NumberField value={style.indent ?? 0} least={0} most={250} decimals={0} onApply={indent => apply({ indent })} />
          </Field>
        </PanelRow>
      </PanelGroup>
      <PanelGroup title={t('font')}>
        <PanelRow>
          <Option>
            <Checkbox checked={style.strikethrough} onChange={event => apply({ strikethrough: event.target.checked })} />
            {t('strike')}
          </Option>
          <Option>
            <Checkbox
              checked={style.doubleUnderline ?? false}
              onChange={event => apply(event.target.checked ? { underlineStyle: 'double' } : { underline: false })}
            />
            {t('doubleUnderline')}
          </Option>
        </PanelRow>
        <RaisedButtons desk={desk} />
      </PanelGroup>
      <BordersGroup desk={desk} />
      <PanelGroup title={t('protection')}>
        <PanelRow>
          <Option>
            <Checkbox checked={!style.unlocked} onChange={event => apply({ protectionLocked: event.target.checked })} />
            {t('lockedCells')}
          </Option>
          <Option>
            <Checkbox checked={style.formulaHidden ?? false} onChange={event => apply({ protectionHidden: event.target.checked })} />
            {t('hiddenFormula')}
          </Option>
        </PanelRow>
        <p className="panel-note">{t('protectionNeeded')}</p>
      </PanelGroup>
    </>
  )
}

function RaisedButtons({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  // While an entry is open the buttons work even without any runs, so that text still to be typed
  // can be raised.
  const isEditing = useStore(desk.entry, ({ isOpen }) => isOpen)
  // No runs to raise gives an empty list, which together with a closed entry disables the buttons.
  const runs = useStore(desk.editor, () => raisedRuns(desk) ?? [])
  // `every` is true for an empty list, hence the check of the length: without it both buttons
  // would look pressed when there is no text. With mixed runs neither is pressed. Mouse-down is
  // held back so that a click does not take the focus from the text and its selection.
  return (
    <div className="panel-buttons">
      {RAISED.map(([place, Icon]) => (
        <IconButton
          key={place}
          size="small"
          icon={<Icon />}
          label={t(place)}
          aria-pressed={runs.length > 0 && runs.every(({ vertAlign }) => vertAlign === place)}
          disabled={runs.length === 0 && !isEditing}
          onMouseDown={event => event.preventDefault()}
          onClick={() => raiseText(desk, place)}
        />
      ))}
    </div>
  )
}

function BordersGroup({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  // Line and colour are only kept here for the next border. Choosing them changes no cell until
  // one of the border buttons is pressed.
  const [line, setLine] = useState<(typeof LINES)[number]>('thin')
  // Null stands for the automatic colour.
  const [color, setColor] = useState<string | null>(null)
  const palette = usePalette(desk.editor)
  const draw = (choice: BorderChoice): void => {
    // Spreading null adds nothing, so the automatic colour leaves `color` out: `{ style: 'thin'
    // }`, but `{ style: 'thin', color: '#FF0000' }` for red. Like the other formats this asks for
    // permission first and then waits for its turn.
    if (mayChange(desk)) desk.turns.take(() => setBorders(desk.editor, choice, { style: line, ...(color && { color }) }))
  }
  // A colour from outside the palette arrives without its "#", which is put before it so that
  // `color` has one form. As above, the buttons hold back mouse-down to leave the focus where it
  // is.
  return (
    <PanelGroup title={t('borders')}>
      <PanelRow>
        <Field label={t('line')}>
          <Dropdown
            ariaLabel={t('line')}
            value={line}
            options={LINES.map(value => ({ value, label: t(`line-${value}`) }))}
            onPick={picked => setLine(picked as typeof line)}
          />
        </Field>
        <FieldGroup label={t('colour')}>
          <ColourField
            label={t('colour')}
            groups={palette}
            current={color}
            none={{ label: t('automatic'), onPick: () => setColor(null) }}
            onPick={setColor}
            onPickOther={hex => setColor(`#${hex}`)}
          />
        </FieldGroup>
      </PanelRow>
      <div className="panel-buttons" role="group" aria-label={t('borders')}>
        {BORDERS.map(([choice, key]) => (
          <IconButton
            key={choice}
            size="small"
            icon={choice === 'none' ? <Square strokeDasharray="2 3" /> : <BorderIcon edges={choice} />}
            label={t(key)}
            onMouseDown={event => event.preventDefault()}
            onClick={() => draw(choice)}
          />
        ))}
      </div>
    </PanelGroup>
  )
}
