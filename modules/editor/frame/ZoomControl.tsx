// How large the document is shown: smaller, larger, and a menu with what fits the window.

import { useStrings } from '../../../page/strings'
import { Button, MenuButton } from '../../../page/ui'
import type { Command } from '../commands/commands'
import { CommandIcon, CommandItem } from '../commands/controls'
import { EDITOR_STRINGS } from '../strings'

/** Buttons and keys end with the last one, also where `ZOOM_BOUNDS` of an editor go further. */
const STEPS = [0.1, 0.25, 0.33, 0.5, 0.67, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4]

export interface ZoomControlProps {
  /** 1 is the true size. */
  zoom: number
  smaller: Command
  larger: Command
  /** Such as "100%" and "Page width". */
  fits: readonly Command[]
}

export function ZoomControl({ zoom, smaller, larger, fits }: ZoomControlProps) {
  const t = useStrings(EDITOR_STRINGS)
  const percent = `${Math.round(zoom * 100)}%`
  return (
    <div className="editor-zoom">
      <CommandIcon command={smaller} />
      <MenuButton
        label={t('zoom')}
        side="top"
        button={
          <Button look="quiet" size="small" aria-label={`${t('zoom')} ${percent}`}>
            {percent}
          </Button>
        }
      >
        {fits.map((command, index) => (
          <CommandItem key={index} command={command} />
        ))}
      </MenuButton>
      <CommandIcon command={larger} />
    </div>
  )
}

/** The next step that everybody knows; the same zoom at the ends. */
export function nextZoom(zoom: number, direction: 1 | -1, [least, most]: readonly [least: number, most: number]): number {
  const steps = STEPS.filter(step => step >= least && step <= most)
  return (direction > 0 ? steps.find(step => step > zoom + 0.01) : steps.findLast(step => step < zoom - 0.01)) ?? zoom
}
