// A list of files with its column titles. Tab reaches it once; arrow keys go from row to row and through a row's controls, and the
// other keys do what people expect of a list of files.

import { ArrowDown } from 'lucide-react'
import { useEffect, useRef, useState, type KeyboardEvent, type RefObject } from 'react'
import type { RecentEntry } from '../../../main/shell/channels'
import { useI18n } from '../strings'
import { Checkbox, MenuButton, MenuChoice, Spinner } from '../../ui'
import { FileRow, type RowHandlers } from './FileRow'
import type { FileOrder } from './use-file-list'
import './file-table.css'

/** A folder may have thousands of files: more are drawn when the end of those comes near. */
const ROWS_AT_ONCE = 200

/** What was typed as the new name of a file in vain. */
export interface RefusedName {
  path: string
  typed: string
}

export interface FileTableProps {
  label: string
  entries: readonly RecentEntry[]
  selected: ReadonlySet<string>
  onSelectAll: (isSelected: boolean) => void
  order: FileOrder
  onOrder: (order: FileOrder) => void
  renamingPath?: string
  refusedName?: RefusedName
  menuPath?: string
  handlers: RowHandlers
  /** Asked for when the end of the list comes near; absent when all is loaded. */
  loadMore?: () => void
}

export function FileTable(props: FileTableProps) {
  const { label, entries, selected, onSelectAll, order, onOrder, renamingPath, refusedName, menuPath, handlers, loadMore } = props
  const { t } = useI18n()
  const selectedPaths = entries.map(({ path }) => path).filter(path => selected.has(path))
  const selectedCount = selectedPaths.length
  const isAllSelected = selectedCount === entries.length
  const [drawn, setDrawn] = useState(ROWS_AT_ONCE)
  const showMore = drawn < entries.length ? () => setDrawn(drawn + ROWS_AT_ONCE) : loadMore
  const [focusedPath, setFocusedPath] = useState<string>()
  const table = useRef<HTMLDivElement>(null)
  const noteFocus = useKeptFocus(table, [entries, renamingPath])
  const tabStop = entries.find(({ path }) => path === focusedPath)?.path ?? entries[0]?.path

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>): void => {
    const row = (event.target as HTMLElement).closest<HTMLElement>('.file-row')
    const path = row?.dataset.path
    if (!row || path === undefined || event.ctrlKey || event.metaKey || event.altKey) return
    const isForward = event.key === (getComputedStyle(row).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight')
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') moveThrough(row, isForward ? 1 : -1)
    else if (event.key === 'Delete') handlers.remove(selectedCount > 0 ? selectedPaths : [path])
    else if (event.target !== row) return
    else if (event.key === 'Enter') handlers.open(path)
    else if (event.key === 'F2') handlers.startRename(path)
    else if (event.key === ' ') handlers.select(path, !selected.has(path))
    else if (!moveToRow(event.currentTarget, row, event.key)) return
    event.preventDefault()
  }
  return (
    <>
      <div
        ref={table}
        className="file-table"
        role="grid"
        aria-label={label}
        data-selecting={selectedCount > 0 ? '' : undefined}
        onKeyDown={onKeyDown}
        onFocus={event => {
          const row = event.target.closest<HTMLElement>('.file-row')
          setFocusedPath(row?.dataset.path)
          noteFocus(row)
        }}
      >
        <div className="file-head" role="row">
          <label role="columnheader" className="file-check">
            <Checkbox
              checked={isAllSelected}
              isMixed={selectedCount > 0 && !isAllSelected}
              aria-label={t('selectAll')}
              onChange={() => onSelectAll(!isAllSelected)}
            />
          </label>
          <div role="columnheader">{t('colName')}</div>
          <div role="columnheader" className="file-place">
            {t('colLocation')}
          </div>
          <div role="columnheader" className="file-modified" aria-sort={order === 'recent' ? 'descending' : 'ascending'}>
            <MenuButton
              button={
                <button type="button" className="file-sort" data-order={order}>
                  {t('colModified')}
                  <ArrowDown aria-hidden />
                </button>
              }
            >
              <MenuChoice
                value={order}
                options={[
                  { value: 'recent', label: t('cloudSortRecent') },
                  { value: 'oldest', label: t('cloudSortOldest') },
                ]}
                onPick={onOrder}
              />
            </MenuButton>
          </div>
          <div role="columnheader" className="file-size">
            {t('colSize')}
          </div>
          <div role="presentation" />
        </div>
        {entries.slice(0, drawn).map(entry => (
          <FileRow
            key={entry.path}
            entry={entry}
            isSelected={selected.has(entry.path)}
            isRenaming={entry.path === renamingPath}
            refusedName={entry.path === refusedName?.path ? refusedName.typed : undefined}
            isMenuOpen={entry.path === menuPath}
            isTabStop={entry.path === tabStop}
            handlers={handlers}
          />
        ))}
      </div>
      {showMore && <LoadingMarker onNear={showMore} />}
    </>
  )
}

/** The watch begins anew with every `onNear`, so that it reports again while the marker stays within reach. */
function LoadingMarker({ onNear }: { onNear: () => void }) {
  const marker = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const observer = new IntersectionObserver(([seen]) => seen?.isIntersecting && onNear(), {
      root: marker.current!.closest('.home-content'),
      rootMargin: '240px',
    })
    observer.observe(marker.current!)
    return () => observer.disconnect()
  }, [onNear])
  return (
    <div ref={marker} className="file-loading" aria-hidden>
      <Spinner />
    </div>
  )
}

/** A file that gets another name, or is deleted, takes the keyboard with it: the row at its place gets it back. */
function useKeptFocus(table: RefObject<HTMLDivElement | null>, changes: readonly unknown[]): (row: HTMLElement | null) => void {
  const focusedAt = useRef(-1)
  useEffect(() => {
    // Whoever presses elsewhere has left the list.
    const leave = (): void => {
      focusedAt.current = -1
    }
    window.addEventListener('pointerdown', leave, true)
    return () => window.removeEventListener('pointerdown', leave, true)
  }, [])
  useEffect(() => {
    if (focusedAt.current < 0 || document.activeElement !== document.body) return
    const rows = rowsOf(table.current!)
    rows[Math.min(focusedAt.current, rows.length - 1)]?.focus()
    // oxlint-disable-next-line exhaustive-deps
  }, changes)
  return row => {
    focusedAt.current = row ? rowsOf(table.current!).indexOf(row) : -1
  }
}

function rowsOf(table: HTMLElement): HTMLElement[] {
  return [...table.querySelectorAll<HTMLElement>('.file-row')]
}

function moveToRow(table: HTMLElement, row: HTMLElement, key: string): boolean {
  const rows = rowsOf(table)
  const at = rows.indexOf(row)
  const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }[key]
  if (next === undefined) return false
  rows[next]?.focus()
  return true
}

/** The row itself stands before its controls. */
function moveThrough(row: HTMLElement, step: 1 | -1): void {
  const places = [row, ...row.querySelectorAll<HTMLElement>('input, button')]
  places[places.indexOf(document.activeElement as HTMLElement) + step]?.focus()
}
