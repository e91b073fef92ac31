// Colours to choose from: those that the editor offers, and any other.

import { ChevronDown, Plus } from 'lucide-react'
import { useState, type KeyboardEvent, type PointerEvent } from 'react'
import { PAGE_WORDS, useStrings } from '../strings'
import { AppliedText } from './applied-fields'
import { Button } from './Button'
import { colourName } from './colour-names'
import { COLOUR_WORDS } from './colour-words'
import { hexOf, hsvOf, readHex } from './colours'
import { PopoverButton } from './Popover'
import { placeAfterKey } from './walking'
import './colour-palette.css'
import './dropdown.css'

/**
 * `value` is what identifies a colour: it is compared with `current`, handed to `onPick` and used
 * as the React key, so it must be unique within its group. `css` only paints the swatch, helps to
 * name it and gives the mixer its start.
 */
export interface PaletteColour {
  /** The editor's own name for it, such as a place in the document's theme. */
  value: string
  css: string
  /** The colour's name. Without one it is called by what it looks like, and by its code. */
  label?: string
}

export interface ColourPaletteProps {
  groups: readonly PaletteGroup[]
  /** Missing while the selected things differ, null where there is no colour. */
  current: string | null | undefined
  /** Such as "Automatic", or without a colour of its own "No fill". */
  none?: { label: string; css?: string; onPick: () => void }
  onPick: (value: string) => void
  /** Any other colour as six hexadecimal digits. Missing where there are no others, such as for highlights. */
  onPickOther?: (hex: string) => void
}

/**
 * The label doubles as the React key of the group, so two groups in one palette need different
 * labels.
 */
export interface PaletteGroup {
  label: string
  colours: readonly PaletteColour[]
  /** How many stand in a row: colours of a theme in ten columns, one for each of them. */
  columns: number
}

export function ColourPalette({ groups, current, none, onPick, onPickOther }: ColourPaletteProps) {
  const t = useStrings(PAGE_WORDS)
  // Nothing here sets this back, so once the mixer has replaced its button it stays until the
  // palette is unmounted.
  const [isMixing, setMixing] = useState(false)
  const shown = groups.flatMap(({ colours }) => colours).find(({ value }) => value === current)
  // The listed colour's `css` goes first, since its `value` may be a name that holds no colour
  // code. A colour that is not in the list is read from `current` itself. When neither can be
  // read, the mixer starts from 1F5BA8.
  const other = readHex(shown?.css ?? current ?? '')
  return (
    <div className="ui-palette">
      {none && (
        <Button look="quiet" size="small" onClick={none.onPick}>
          <span className="ui-swatch" style={{ background: none.css }} aria-hidden />
          {none.label}
        </Button>
      )}
      {groups.map(group => (
        <Swatches key={group.label} {...group} current={current} onPick={onPick} />
      ))}
      {onPickOther && !isMixing && (
        <Button look="quiet" size="small" onClick={() => setMixing(true)}>
          <Plus aria-hidden />
          {t('otherColour')}
        </Button>
      )}
      {onPickOther && isMixing && <ColourMixer first={other ?? '1F5BA8'} onPick={onPickOther} />}
    </div>
  )
}

/** The codes tell colours apart that have the same words. */
function useNames(): (colour: PaletteColour) => string {
  const t = useStrings(COLOUR_WORDS)
  return ({ value, css, label }) => {
    const hex = readHex(css)
    // A label wins outright. Otherwise the words come first, and the value follows if it is itself
    // a colour code, or if the css could not be read and there are no words. A theme place with
    // readable css is thus called by its words alone, as its internal name would tell nobody
    // anything.
    return label ?? [hex && colourName(hex, t), (!hex || readHex(value)) && value].filter(Boolean).join(', ')
  }
}

function Swatches({ label, colours, columns, current, onPick }: PaletteGroup & Pick<ColourPaletteProps, 'current' | 'onPick'>) {
  const nameOf = useNames()
  // The one swatch that Tab reaches; the arrow keys go on from there. It is worked out on mount
  // only: the current colour at index 3 gives 3, and one that is not in this group gives -1,
  // raised to 0 so that the group can still be reached.
  const [at, setAt] = useState(() =>
    Math.max(
      0,
      colours.findIndex(({ value }) => value === current),
    ),
  )
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>): void => {
    // `columns` also lays out the grid below, so that a step up or down lands on the swatch seen
    // there. Keys that lead nowhere give undefined and keep their usual effect.
    const next = placeAfterKey(event, at, colours.length, columns)
    if (next === undefined) return
    event.preventDefault()
    // The focus is moved by hand, as a new `tabIndex` alone does not move it. The index counts the
    // children of the grid, which therefore may hold nothing but the swatches, in the order of
    // `colours`.
    setAt(next)
    ;(event.currentTarget.children[next] as HTMLElement).focus()
  }
  return (
    <div role="group" aria-label={label}>
      <p aria-hidden>{label}</p>
      <div className="ui-swatches" style={{ gridTemplateColumns: `repeat(${columns}, auto)` }} onKeyDown={onKeyDown}>
        {colours.map((colour, index) => (
          <button
            key={colour.value}
            type="button"
            className="ui-swatch"
            style={{ background: colour.css }}
            aria-label={nameOf(colour)}
            aria-pressed={colour.value === current}
            data-tip={nameOf(colour)}
            tabIndex={index === at ? 0 : -1}
            onClick={() => onPick(colour.value)}
          />
        ))}
      </div>
    </div>
  )
}

/** The colour is taken by its button, since each step on the way there would be one to undo. */
function ColourMixer({ first, onPick }: { first: string; onPick: (hex: string) => void }) {
  const t = useStrings(PAGE_WORDS)
  // Kept as hue, saturation and brightness, not as a code: every hue gives the same black at
  // brightness 0, so a code alone would lose the hue on the way through it. `first` counts on
  // mount only.
  const [colour, setColour] = useState(() => hsvOf(first))
  const { hue, saturation, brightness } = colour
  const hex = hexOf(colour)
  // Keeps a share between 0 and 1. A captured pointer goes on reporting outside the field: 30
  // pixels left of one 200 wide gives -0.15, which becomes 0.
  const part = (value: number): number => Math.min(1, Math.max(0, value))
  // Serves both press and move. The press captures the pointer, and moves without that capture are
  // mere hovering and change nothing. The browser ends the capture when the pointer is released.
  const onPointer = (event: PointerEvent<HTMLDivElement>): void => {
    const field = event.currentTarget
    if (event.type === 'pointerdown') field.setPointerCapture(event.pointerId)
    if (!field.hasPointerCapture(event.pointerId)) return
    const { left, top, width, height } = field.getBoundingClientRect()
    // Screen coordinates grow downwards while brightness grows upwards, hence the `1 -`. In a
    // field of 200 by 100, a point 150 across and 20 down gives saturation 0.75 and brightness
    // 0.8.
    setColour({ hue, saturation: part((event.clientX - left) / width), brightness: part(1 - (event.clientY - top) / height) })
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    // Any other key finds no pair, so `across` is undefined and the key, Tab included, keeps its
    // effect. Both numbers come together, which is why `up!` holds below.
    const [across, up] = { ArrowRight: [1, 0], ArrowLeft: [-1, 0], ArrowUp: [0, 1], ArrowDown: [0, -1] }[event.key] ?? []
    if (across === undefined) return
    event.preventDefault()
    const step = event.shiftKey ? 0.1 : 0.01
    // With Shift, a saturation of 0.95 and ArrowRight would make 1.05, and is held at 1.
    setColour({ hue, saturation: part(saturation + across * step), brightness: part(brightness + up! * step) })
  }
  // A slider has a single number, so `aria-valuenow` gives the brightness and `aria-valuetext` the
  // whole colour. The hue ends at 359 because 360 is the same as 0. A typed code that cannot be
  // read falls back to the colour shown.
  return (
    <div className="ui-mixer">
      <div
        className="ui-mixer-field"
        style={{ backgroundColor: `hsl(${hue} 100% 50%)` }}
        role="slider"
        tabIndex={0}
        aria-label={t('shade')}
        aria-valuetext={`#${hex}`}
        aria-valuenow={Math.round(brightness * 100)}
        onPointerDown={onPointer}
        onPointerMove={onPointer}
        onKeyDown={onKeyDown}
      >
        <span style={{ left: `${saturation * 100}%`, top: `${(1 - brightness) * 100}%`, background: `#${hex}` }} />
      </div>
      <input
        type="range"
        className="ui-mixer-hue"
        aria-label={t('hue')}
        min={0}
        max={359}
        value={Math.round(hue)}
        onChange={event => setColour({ ...colour, hue: Number(event.target.value) })}
      />
      <div className="ui-mixer-row">
        <span className="ui-swatch" style={{ background: `#${hex}` }} aria-hidden />
        <AppliedText aria-label={t('colourCode')} value={hex} onApply={text => setColour(hsvOf(readHex(text) ?? hex))} />
        <Button size="small" look="primary" onClick={() => onPick(hex)}>
          OK
        </Button>
      </div>
    </div>
  )
}

/** In a panel: shows the colour, and opens the palette. */
export function ColourField({ label, ...palette }: ColourPaletteProps & { label: string }) {
  const { groups, current, none, onPick, onPickOther } = palette
  const nameOf = useNames()
  const known = groups.flatMap(({ colours }) => colours).find(({ value }) => value === current)
  // The code may come with or without its #: both "FF0000" and "#FF0000" end up as "#FF0000".
  const css = known?.css ?? (current ? `#${current.replace(/^#/, '')}` : none?.css)
  // Undefined means that the selected things differ, shown as a dash and without a swatch; null
  // means no colour, and takes the label of `none`.
  const name = current === undefined ? '–' : current === null ? none?.label : nameOf(known ?? { value: current, css: css ?? '' })
  // Each callback closes the popover first and then tells the caller. `none` and `onPickOther` are
  // wrapped only if given, since the palette shows their buttons by their presence.
  return (
    <PopoverButton
      label={label}
      button={
        <button type="button" className="ui-dropdown-button" aria-label={`${label}: ${name}`}>
          {current !== undefined && <span className="ui-swatch" style={{ background: css || undefined }} />}
          <span className="ui-dropdown-value" dir="auto">
            {/* There is little room. */}
            {current && !known?.label && readHex(current) ? current : name}
          </span>
          <ChevronDown aria-hidden />
        </button>
      }
    >
      {close => (
        <ColourPalette
          {...palette}
          none={none && { ...none, onPick: () => (close(), none.onPick()) }}
          onPick={value => (close(), onPick(value))}
          onPickOther={onPickOther && (hex => (close(), onPickOther(hex)))}
        />
      )}
    </PopoverButton>
  )
}
