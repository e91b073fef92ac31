// The menu of a right click into text, the same in every page.

import type { ContextMenuRequest, MenuItem, Runtime } from '../../runtime/types'
import { tm } from './texts'

export function installContextMenu({ guards, menus }: Runtime): void {
  guards.contextMenu.listen(request => {
    const items = contextMenuItems(request)
    if (items.length > 0) menus.popup(request.page.window, items, { x: request.x, y: request.y })
  })
}

/** Nothing for text that can neither be edited nor copied. */
function contextMenuItems({ isEditable, selectedText, canCut, canCopy, canPaste }: ContextMenuRequest): MenuItem[] {
  const copy: MenuItem = { label: tm('copy'), role: 'copy', isDisabled: !canCopy }
  const selectAll: MenuItem = { label: tm('selectAll'), role: 'selectAll' }
  if (!isEditable) return selectedText.trim() ? [copy, selectAll] : []
  return [
    { label: tm('cut'), role: 'cut', isDisabled: !canCut },
    copy,
    { label: tm('paste'), role: 'paste', isDisabled: !canPaste },
    {},
    selectAll,
  ]
}
