// One file of a list. Pressing it opens the file; its controls do the rest. The table gives it its keys.

import { Ellipsis, Star } from 'lucide-react'
import { memo, type MouseEvent } from 'react'
import { brandParams } from '../../../common'
import type { RecentEntry } from '../../../main/shell/channels'
import { useI18n } from '../strings'
import { Checkbox, FileBadge, IconButton } from '../../ui'
import { formatSize } from '../patterns'
import { baseName, formatModified, placeOf } from './file-texts'
import { NameField } from './NameField'

/**
 * One set of handlers serves all rows, so each call says which file it means, by path or by entry.
 */
export interface RowHandlers {
  open: (path: string) => void
  toggleStar: (path: string) => void
  /**
   * `isSelected` is the state wanted, not the present one: the checkbox passes its new value, and
   * the table's space key the opposite of what is set.
   */
  select: (path: string, isSelected: boolean) => void
  /** With a point of the page after a right click. */
  openMenu: (entry: RecentEntry, button: Element, at?: { x: number; y: number }) => void
  startRename: (path: string) => void
  /**
   * `base` is passed on just as the name field reports it, `undefined` included, so the receiver
   * has to handle both.
   */
  endRename: (entry: RecentEntry, base: string | undefined) => void
  /** Asks first. */
  remove: (paths: readonly string[]) => void
}

export interface FileRowProps {
  entry: RecentEntry
  isSelected: boolean
  /**
   * Puts the name field in place of the name. Meanwhile a click on the row does not open the file,
   * and a right click is left to the browser.
   */
  isRenaming: boolean
  /** Whoever tries again only corrects it. */
  refusedName?: string
  /**
   * Marks the row through `data-menu-open` and tells assistive technology, through
   * `aria-expanded`, that the button's menu is open.
   */
  isMenuOpen: boolean
  /** Tab reaches only this one of all rows; arrow keys lead to the others. */
  isTabStop: boolean
  handlers: RowHandlers
}

/**
 * `memo` compares props by identity, so a row is spared a new drawing only while `entry` and
 * `handlers` stay the same objects; handlers built anew at each render would redraw every row. The
 * table's key handling finds rows by the class `file-row` and reads `data-path`, so both have to
 * stay. The controls have `tabIndex` -1 because arrow keys lead to them.
 */
export const FileRow = memo(function FileRow(props: FileRowProps) {
  const { entry, isSelected, isRenaming, refusedName, isMenuOpen, isTabStop, handlers } = props
  const { t, lang, dateLocale } = useI18n()
  const { path, name, ext, starred } = entry
  const openMenuHere = (event: MouseEvent): void => {
    // The field for the name has a menu of its own.
    if (isRenaming) return
    // Keeps the browser's own menu from opening over this one.
    event.preventDefault()
    // The menu is anchored to the row's "more" button even after a right click; the point decides
    // where it appears. The button has to keep the class `file-more`, or the lookup gives null.
    handlers.openMenu(entry, event.currentTarget.querySelector('.file-more')!, { x: event.clientX, y: event.clientY })
  }
  return (
    <div
      className="file-row"
      role="row"
      tabIndex={isTabStop ? 0 : -1}
      data-path={path}
      aria-selected={isSelected}
      data-menu-open={isMenuOpen ? '' : undefined}
      onClick={() => !isRenaming && handlers.open(path)}
      onContextMenu={openMenuHere}
    >
      <label role="gridcell" className="file-check" onClick={keepFromRow}>
        <Checkbox
          checked={isSelected}
          tabIndex={-1}
          aria-label={t('selectFile', { name })}
          onChange={event => handlers.select(path, event.currentTarget.checked)}
        />
      </label>
      <div role="gridcell" className="file-name">
        <FileBadge ext={ext} sizePx={24} />
        {isRenaming ? (
          <NameField label={t('rename')} initial={refusedName ?? baseName(entry)} onEnd={base => handlers.endRename(entry, base)} />
        ) : (
          <span dir="auto" title={name}>
            {name}
          </span>
        )}
      </div>
      <div role="gridcell" className="file-place" dir="auto" title={path}>
        {placeOf(entry, brandParams(lang).service!)}
      </div>
      <div role="gridcell" className="file-modified">
        {formatModified(entry.mtimeMs, t, dateLocale)}
      </div>
      <div role="gridcell" className="file-size">
        {formatSize(entry.sizeBytes, dateLocale)}
      </div>
      <div role="gridcell" className="file-controls" onClick={keepFromRow}>
        <IconButton
          className="file-star"
          tabIndex={-1}
          size="small"
          data-on={starred ? '' : undefined}
          icon={<Star />}
          label={t(starred ? 'unstar' : 'star')}
          onClick={() => handlers.toggleStar(path)}
        />
        <IconButton
          className="file-more"
          tabIndex={-1}
          size="small"
          icon={<Ellipsis />}
          label={t('moreActions')}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          onClick={event => handlers.openMenu(entry, event.currentTarget)}
        />
      </div>
    </div>
  )
})

/**
 * Clicks on the checkbox or the buttons would otherwise bubble up to the row and open the file.
 * The default action is not prevented, so the checkbox still changes.
 */
function keepFromRow(event: MouseEvent): void {
  event.stopPropagation()
}
