// What can be done to a mark that is taken hold of: its colour, words about it, and its end. In the bar above it, and in the menu.

import { MessageSquarePlus, Trash2 } from 'lucide-react'
import type { PdfColor } from '../../../main/pdf/edit/channels'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, MenuChoice, MenuItem, MenuLine, Submenu } from '../../../page/ui'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { MarkColors, colorsFor } from './looks'
import { writeAbout, type HeldMark } from './held-mark'

/**
 * Offers the actions on a held mark twice: as a row of buttons and as menu items. Both work
 * through the HeldMark they are given, whose own paint and remove functions know whether it is the
 * user's mark or a note of the document. A mark without paint gets no choice of colour. Writing
 * and deleting go through the same two helpers in both places.
 */
interface MarkToolsProps {
  desk: PdfDesk
  mark: HeldMark
}

export function MarkTools({ desk, mark }: MarkToolsProps) {
  const t = useStrings(PDF_STRINGS)
  return (
    <>
      {mark.paint && <MarkColors mark={mark} onPick={mark.paint} />}
      <Button look="quiet" size="small" onClick={() => writeAbout(desk, mark)}>
        <MessageSquarePlus />
        {t('note')}
      </Button>
      <IconButton size="small" icon={<Trash2 />} label={t('delete')} shortcut="Delete" onClick={() => removeHeld(desk, mark)} />
    </>
  )
}

/**
 * Menu values are strings, so a colour goes out as "1,0.87,0.45" and is split into three numbers
 * on the way back. A mark without a colour gives "undefined", which matches no option.
 */
export function MarkItems({ desk, mark }: MarkToolsProps) {
  const t = useStrings(PDF_STRINGS)
  return (
    <>
      {mark.paint && (
        <Submenu label={t('colour')}>
          <MenuChoice
            value={String(mark.color)}
            options={colorsFor(mark).map(([name, color]) => ({ value: String(color), label: t(name) }))}
            onPick={value => mark.paint?.(value.split(',').map(Number) as PdfColor)}
          />
        </Submenu>
      )}
      <MenuItem icon={<MessageSquarePlus />} onPick={() => writeAbout(desk, mark)}>
        {t('note')}
      </MenuItem>
      <MenuItem icon={<Trash2 />} shortcut="Delete" onPick={() => removeHeld(desk, mark)}>
        {t('delete')}
      </MenuItem>
      <MenuLine />
    </>
  )
}

function removeHeld({ view }: PdfDesk, mark: HeldMark): void {
  mark.remove()
  // Without this the view would go on holding the id of a mark that has been removed.
  view.change({ selected: undefined })
}
