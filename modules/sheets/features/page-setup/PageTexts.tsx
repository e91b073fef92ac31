// The texts above or below each printed page, in which codes stand for its number and the like.

import { Hash } from 'lucide-react'
import { useRef } from 'react'
import { flushSync } from 'react-dom'
import type { HeaderFooterParts } from '../../../../main/xlsx/contract'
import { useStrings } from '../../../../page/strings'
import { AppliedText, IconButton, MenuButton, MenuItem, PanelGroup } from '../../../../page/ui'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'

/**
 * The code goes into the text; the key names it in the menu.
 */
const CODES: [string, SheetsKey][] = [
  ['&P', 'pageNumber'],
  ['&N', 'pageCount'],
  ['&D', 'date'],
  ['&T', 'time'],
  ['&F', 'fileName'],
  ['&A', 'nameOfSheet'],
]
/**
 * The part of the header or footer, and the string that names it.
 */
const SECTIONS = [
  ['left', 'place-left'],
  ['center', 'alignCentre'],
  ['right', 'place-right'],
] as const
/**
 * Limits each of the three fields by itself, not their sum.
 */
const LONGEST = 255

interface PageTextsProps {
  title: string
  parts: HeaderFooterParts
  onChange: (parts: HeaderFooterParts | null) => void
}

/**
 * Serves header and footer alike; the caller decides which of them onChange stores.
 */
export function PageTexts({ title, parts, onChange }: PageTextsProps) {
  const t = useStrings(SHEETS_STRINGS)
  // The other sections go along unchanged, as onChange replaces all parts at once.
  const set = (section: keyof HeaderFooterParts, text: string): void => {
    const next = { ...parts, [section]: text }
    // When no section has text left, null is passed instead of empty parts.
    onChange(Object.values(next).some(Boolean) ? next : null)
  }
  return (
    <PanelGroup title={title}>
      {SECTIONS.map(([section, name]) => (
        <PageText
          key={section}
          label={`${title}: ${t(name)}`}
          placeholder={t(name)}
          value={parts[section] ?? ''}
          onApply={text => set(section, text)}
        />
      ))}
    </PanelGroup>
  )
}

interface PageTextProps {
  label: string
  placeholder: string
  value: string
  onApply: (text: string) => void
}

function PageText({ label, placeholder, value, onApply }: PageTextProps) {
  const t = useStrings(SHEETS_STRINGS)
  // The input is inside AppliedText, so it is looked up from this element.
  const root = useRef<HTMLSpanElement>(null)
  /** Whatever is typed next goes on behind it: "1 / 3". */
  const append = (code: string): void => {
    // Renders at once, so that the field can hold the longer text before its length is read.
    // Without this, React could update it only after the caret was set.
    flushSync(() => onApply(value + code))
    const field = root.current!.querySelector('input')!
    field.focus()
    // Start and end are equal, which sets the caret and selects nothing: behind "Page &P" it
    // stands at 7.
    field.setSelectionRange(field.value.length, field.value.length)
  }
  return (
    <span ref={root} className="range-field">
      <AppliedText aria-label={label} placeholder={placeholder} maxLength={LONGEST} value={value} onApply={onApply} />
      <MenuButton align="end" button={<IconButton size="small" icon={<Hash />} label={t('insert')} />}>
        {CODES.map(([code, key]) => (
          <MenuItem key={code} onPick={() => append(code)}>
            {t(key)}
          </MenuItem>
        ))}
      </MenuButton>
    </span>
  )
}
