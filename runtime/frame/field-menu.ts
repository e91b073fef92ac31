// The menu of text fields in dialogs. The browser's own would speak of tabs and searches.

import { ownTexts } from './language'
import { openContextMenu } from './menus'

/** Right clicks elsewhere in `box` do nothing. */
export function editByMenu(box: HTMLElement): void {
  box.addEventListener('contextmenu', event => {
    event.preventDefault()
    const { target } = event
    if (!(target instanceof HTMLInputElement) || target.readOnly) return
    const { cut, copy, paste, selectAll } = ownTexts()
    const hasSelection = target.selectionStart !== target.selectionEnd
    void openContextMenu(
      [
        { key: 'cut', label: cut, isDisabled: !hasSelection },
        { key: 'copy', label: copy, isDisabled: !hasSelection },
        { key: 'paste', label: paste },
        {},
        { key: 'selectAll', label: selectAll, isDisabled: target.value === '' },
      ],
      { x: event.clientX, y: event.clientY },
    ).then(async key => {
      if (key === 'selectAll') target.select()
      else if (key === 'paste') document.execCommand('insertText', false, await navigator.clipboard.readText())
      else if (key !== undefined) document.execCommand(key)
    })
  })
}
