// Colour scales, bars and icons: what they begin and end with, and their looks.

import { useEffect, useRef } from 'react'
import { useStrings } from '../../../../page/strings'
import { AppliedText, Checkbox, ColourField, Dropdown, Option, PanelRow, Segments } from '../../../../page/ui'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../desk/desk'
import { usePalette } from '../theme/theme-palette'
import { operandText, shownFormula, typedFormula } from '../operands'
import type { FormatRule } from '../../model/features/rules/format-rule'
import { paintIcon } from './paint-marks'
import { iconBounds } from './rule-kinds'

/**
 * The fields hold no copy of the rule: `onChange` gets a whole new one for each edit, and the
 * caller must pass it back as `rule` for the edit to show.
 */
interface ScaleFieldsProps {
  desk: Desk
  rule: FormatRule
  onChange: (rule: FormatRule) => void
}

type Bound = FormatRule['cfvos'][number]

/**
 * The keys are the kinds of bound as the rule stores them, and their order is the order in the
 * dropdown.
 */
const BOUNDS: Record<string, SheetsKey> = {
  min: 'boundLeast',
  max: 'boundMost',
  num: 'number',
  percent: 'percent',
  percentile: 'boundPercentile',
  formula: 'formula',
}
/**
 * The first character of a name must be its count of icons, because both the choice of a set and
 * its picture read the number from there. Splitting at any run of whitespace lets the list go over
 * two lines.
 */
const ICON_SETS = `3TrafficLights1 3TrafficLights2 3Signs 3Symbols 3Symbols2 3Flags 3Arrows 3ArrowsGray
  4TrafficLights 4RedToBlack 4Rating 4Arrows 4ArrowsGray 5Arrows 5ArrowsGray 5Rating 5Quarters`.split(/\s+/)

/**
 * Icon sets have a branch of their own; colour scales and data bars share the other one. In a
 * colour scale the bound and the colour at the same index belong together, so both arrays must
 * keep the same length.
 */
export function ScaleFields({ desk, rule, onChange }: ScaleFieldsProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { ruleType, cfvos, colors, iconSetName = '3TrafficLights1', iconReverse, showValue } = rule
  // `with` makes a copy, which leaves the arrays of the old rule untouched. It throws for an index
  // outside the array, so `at` has to come from the present bounds.
  const setBound = (at: number, bound: Bound): void => onChange({ ...rule, cfvos: cfvos.with(at, bound) })
  // Bounds and colours change together here. Switching on puts the 50th percentile and a yellow
  // between the two ends; switching off keeps the first and last of both arrays and drops whatever
  // lies between them.
  const setMiddle = (hasMiddle: boolean): void =>
    onChange(
      hasMiddle
        ? {
            ...rule,
            cfvos: [cfvos[0]!, { kind: 'percentile', value: '50' }, cfvos.at(-1)!],
            colors: [colors[0]!, '#ffeb84', colors.at(-1)!],
          }
        : { ...rule, cfvos: [cfvos[0]!, cfvos.at(-1)!], colors: [colors[0]!, colors.at(-1)!] },
    )
  // The first bound of an icon set gets no fields, since the lowest icon takes whatever lies below
  // the second one. The rows therefore come from `slice(1)`, and row `at` writes to bound `at +
  // 1`. They are marked as middle ones, so least and greatest value are not offered.
  if (ruleType === 'iconSet') {
    return (
      <>
        <Segments
          label={t('iconSet')}
          columns={3}
          value={iconSetName}
          options={ICON_SETS.map((value, at) => ({
            value,
            label: `${t('iconSet')} ${at + 1}`,
            icon: <IconsPicture set={value} isReversed={iconReverse} />,
          }))}
          onPick={next => {
            // Bounds that the user has set survive a change between sets of equal size, such as
            // 3Flags to 3Signs. From three icons to five there would be too few, so they start
            // again at 0, 20, 40, 60 and 80.
            const count = Number(next[0])
            onChange({ ...rule, iconSetName: next, cfvos: count === cfvos.length ? cfvos : iconBounds(count) })
          }}
        />
        {cfvos.slice(1).map((bound, at) => (
          <BoundFields key={at} desk={desk} bound={bound} isMiddle onChange={next => setBound(at + 1, next)} />
        ))}
        <PanelRow>
          <Option>
            <Checkbox checked={iconReverse} onChange={event => onChange({ ...rule, iconReverse: event.target.checked })} />
            {t('reversed')}
          </Option>
          <ShowValue isOn={showValue} onSwitch={isOn => onChange({ ...rule, showValue: isOn })} />
        </PanelRow>
      </>
    )
  }
  // A bar has one colour, which stands beside its first bound; the second row gets undefined and
  // so shows no colour field. In a colour scale each row has the colour of its own index.
  const isBar = ruleType === 'dataBar'
  return (
    <>
      {cfvos.map((bound, at) => (
        <BoundFields
          key={at}
          desk={desk}
          bound={bound}
          isMiddle={at > 0 && at < cfvos.length - 1}
          color={isBar ? (at === 0 ? colors[0] : undefined) : colors[at]}
          onChange={next => setBound(at, next)}
          onColor={color => onChange({ ...rule, colors: colors.with(at, color) })}
        />
      ))}
      {isBar ? (
        <ShowValue isOn={showValue} onSwitch={isOn => onChange({ ...rule, showValue: isOn })} />
      ) : (
        <Option>
          <Checkbox checked={cfvos.length > 2} onChange={event => setMiddle(event.target.checked)} />
          {t('middleColour')}
        </Option>
      )}
    </>
  )
}

function ShowValue({ isOn, onSwitch }: { isOn: boolean; onSwitch: (isOn: boolean) => void }) {
  const t = useStrings(SHEETS_STRINGS)
  return (
    <Option>
      <Checkbox checked={isOn} onChange={event => onSwitch(event.target.checked)} />
      {t('showValue')}
    </Option>
  )
}

/**
 * `color` and `onColor` go together: the colour field shows when both are there.
 */
interface BoundFieldsProps {
  desk: Desk
  bound: Bound
  /** The field cannot be the least or the greatest value. */
  isMiddle: boolean
  color?: string
  onChange: (bound: Bound) => void
  onColor?: (color: string) => void
}

function BoundFields({ desk, bound, isMiddle, color, onChange, onColor }: BoundFieldsProps) {
  const t = useStrings(SHEETS_STRINGS)
  const palette = usePalette(desk.editor)
  // An inner bound loses the choices `min` and `max`, which make sense at the ends alone.
  const kinds = Object.keys(BOUNDS).filter(kind => !isMiddle || (kind !== 'min' && kind !== 'max'))
  // Bounds of the kinds `min` and `max` may have no value. The '0' stands in, and is written to
  // the bound when the user picks a kind that needs one.
  const { kind, value = '0' } = bound
  // Input that cannot be used is dropped without a call of `onChange`, so the rule keeps its
  // former value. A formula has to be non-empty, anything else a finite number.
  const apply = (text: string): void => {
    const typed = text.trim().replace(/^=/, '')
    // With a decimal comma, "2,5" becomes 2.5 and is stored as "2.5", whatever the separators of
    // the user. Number('') is 0, which is why empty text needs the check of its own below.
    const number = Number(typed.replace(desk.rules().separators.decimal, '.'))
    if (kind === 'formula' ? typed !== '' : Number.isFinite(number) && typed !== '') {
      onChange({ ...bound, value: kind === 'formula' ? typedFormula(typed, desk.rules()) : String(number) })
    }
  }
  return (
    <PanelRow>
      <Dropdown
        ariaLabel={t('bound')}
        value={kind}
        options={kinds.map(one => ({ value: one, label: t(BOUNDS[one]!) }))}
        onPick={next => onChange({ ...bound, kind: next, ...(next !== 'min' && next !== 'max' && { value }) })}
      />
      {kind !== 'min' && kind !== 'max' && (
        <AppliedText
          aria-label={t('value')}
          dir="ltr"
          value={kind === 'formula' ? shownFormula(value, desk.rules()) : operandText(value, desk.rules())}
          onApply={apply}
        />
      )}
      {color && onColor && (
        <ColourField
          label={t('colour')}
          groups={palette}
          current={color.toLowerCase()}
          onPick={onColor}
          onPickOther={hex => onColor(`#${hex.toLowerCase()}`)}
        />
      )}
    </PanelRow>
  )
}

/**
 * The side of one icon in CSS pixels; the canvas multiplies it by the pixel ratio of the screen.
 */
const ICON_PX = 18

/**
 * Draws the icons of one set side by side on a canvas, so that the picture in the choice comes
 * from the same painter as other icons.
 */
function IconsPicture({ set, isReversed }: { set: string; isReversed: boolean }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const count = Number(set[0])
  useEffect(() => {
    const { devicePixelRatio } = window
    const context = canvas.current!.getContext('2d')!
    // The transform is set and not multiplied onto the last one, so running the effect again does
    // not scale twice. Icons can then be placed in CSS pixels although the canvas has more device
    // pixels.
    context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0)
    // Reversing changes neither width nor height of the canvas, so the former icons would still be
    // there under the new ones.
    context.clearRect(0, 0, count * ICON_PX, ICON_PX)
    for (let level = 0; level < count; level++) {
      // The highest level stands first unless reversed: a set of three is painted as 2, 1, 0, and
      // reversed as 0, 1, 2.
      const shown = isReversed ? level : count - 1 - level
      paintIcon(context, { x: level * ICON_PX, y: 0, width: ICON_PX, height: ICON_PX }, set, shown, count)
    }
  }, [set, count, isReversed])
  return (
    <canvas
      ref={canvas}
      className="icon-set"
      width={count * ICON_PX * window.devicePixelRatio}
      height={ICON_PX * window.devicePixelRatio}
      style={{ width: count * ICON_PX, height: ICON_PX }}
    />
  )
}
