// A list of files with its column titles. Arrow keys go from row to row.

import { ArrowDown } from 'lucide-react'
import { useEffect, useRef, type KeyboardEvent } from 'react'
import type { RecentEntry } from '../../../main/shell/channels'
import { useI18n } from '../../strings'
import { Checkbox, MenuButton, MenuChoice, Spinner } from '../../ui'
import { FileRow, type RowHandlers } from './FileRow'
import type { FileOrder } from './use-file-list'
import './file-table.css'

export interface FileTableProps {
  label: string
  entries: readonly RecentEntry[]
  selected: ReadonlySet<string>
  onSelectAll: (isSelected: boolean) => void
  order: FileOrder
  onOrder: (order: FileOrder) => void
  renamingPath?: string
  menuPath?: string
  handlers: RowHandlers
  /** Asked for when the end of the list comes near; absent when all is loaded. */
  loadMore?: () => void
}

export function FileTable(props: FileTableProps) {
  const { label, entries, selected, onSelectAll, order, onOrder, renamingPath, menuPath, handlers, loadMore } = props
  const { t } = useI18n()
  const selectedCount = entries.filter(entry => selected.has(entry.path)).length
  const isAllSelected = selectedCount === entries.length
  return (
    <>
      <div className="file-table" role="grid" aria-label={label} data-selecting={selectedCount > 0 ? '' : undefined} onKeyDown={moveToRow}>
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
        {entries.map(entry => (
          <FileRow
            key={entry.path}
            entry={entry}
            isSelected={selected.has(entry.path)}
            isRenaming={entry.path === renamingPath}
            isMenuOpen={entry.path === menuPath}
            handlers={handlers}
          />
        ))}
      </div>
      {loadMore && <LoadingMarker onNear={loadMore} />}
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

function moveToRow(event: KeyboardEvent<HTMLDivElement>): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('.file-row')]
  const at = rows.indexOf(event.target as HTMLElement)
  const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }[event.key]
  if (at < 0 || next === undefined) return
  event.preventDefault()
  rows[next]?.focus()
}
