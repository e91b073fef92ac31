// Colours to choose from: those of the document's theme, then the usual ones.

import { Button } from '../../../page/ui'

export interface ColourPanelProps {
  /** Six hexadecimal digits, or names of highlights, with the colour to show. */
  colours: readonly { value: string; css: string }[]
  current: string | undefined
  noneLabel: string
  onPick: (value: string | undefined) => void
}

export const TEXT_COLOURS = [
  '000000',
  '404040',
  '7F7F7F',
  'BFBFBF',
  'FFFFFF',
  '1F3864',
  '2F5496',
  '0563C1',
  'C00000',
  'FF0000',
  'ED7D31',
  'FFC000',
  '70AD47',
  '375623',
  '00B0F0',
  '7030A0',
].map(value => ({ value, css: `#${value}` }))

export function ColourPanel({ colours, current, noneLabel, onPick }: ColourPanelProps) {
  return (
    <div className="colour-panel">
      <Button look="quiet" size="small" onClick={() => onPick(undefined)}>
        {noneLabel}
      </Button>
      <div className="colour-grid">
        {colours.map(({ value, css }) => (
          <button
            key={value}
            type="button"
            className="colour-swatch"
            style={{ background: css }}
            aria-label={value}
            aria-pressed={value === current}
            onClick={() => onPick(value)}
          />
        ))}
      </div>
    </div>
  )
}
