// The clipboard's items in the menus of elements and slides. They do what the keys do, wherever the focus is.

import { useStrings } from '../../../page/strings'
import { MenuItem } from '../../../page/ui'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'

export function CutAndCopy() {
  const t = useStrings(SLIDES_STRINGS)
  return (
    <>
      <MenuItem shortcut="Control+X" onPick={() => document.execCommand('cut')}>
        {t('cut')}
      </MenuItem>
      <MenuItem shortcut="Control+C" onPick={() => document.execCommand('copy')}>
        {t('copy')}
      </MenuItem>
    </>
  )
}

export function Paste({ desk }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  return (
    <MenuItem shortcut="Control+V" onPick={() => void desk.api.pressPaste()}>
      {t('paste')}
    </MenuItem>
  )
}
