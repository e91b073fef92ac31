/*
 * Shows the outline as a nested tree and marks the entry being read. The tree is also flattened
 * into one list in reading order, and the view's top position is looked up in it whenever the view
 * changes. The entry found is passed down by reference, so each row compares objects, not titles.
 * A click goes the other way: the entry's target becomes a goal in the view store.
 */
import { ChevronDown, ChevronRight, X } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { IconButton } from '../../../page/ui'
import { useStore } from '../../editor'
import type { OutlineEntry } from '../engine/messages'
import { mapPoint } from '../engine/places'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk, PlaceOnPage } from '../desk/desk'
import { goalOf } from '../column/PageColumn'

/** Scrolling ends at whole pixels. */
const NEAR_PT = 2

export function OutlinePanel({ desk }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  const { pdf, view } = desk
  const all = useMemo(() => withParts(pdf.outline), [pdf])
  const current = useStore(view, ({ top }) => entryAt(desk, all, top))
  const list = useRef<HTMLElement>(null)
  // Runs after the rows are rendered, so aria-current already sits on the new row. With 'nearest',
  // a row that is already visible does not move.
  useEffect(() => void list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' }), [current])
  return (
    <nav ref={list} className="pdf-left" data-region="left" aria-label={t('outline')}>
      <header>
        <h2>{t('outline')}</h2>
        <span className="pdf-room" />
        <IconButton size="small" icon={<X />} label={t('close')} onClick={() => view.change({ left: undefined })} />
      </header>
      <Entries desk={desk} entries={pdf.outline} current={current} />
    </nav>
  )
}

interface EntriesProps {
  desk: PdfDesk
  entries: readonly OutlineEntry[]
  /** What is read now. */
  current: OutlineEntry | undefined
}

function Entries({ entries, ...shared }: EntriesProps) {
  return (
    <ul className="pdf-outline">
      {entries.map((entry, index) => (
        <Entry key={index} entry={entry} {...shared} />
      ))}
    </ul>
  )
}

function Entry({ desk, entry, current }: Omit<EntriesProps, 'entries'> & { entry: OutlineEntry }) {
  const { title, target, children } = entry
  const [isFolded, setFolded] = useState(entry.isFolded === true)
  const parts = useMemo(() => withParts(children), [children])
  // A folded entry stands in for any descendant, at whatever depth, since that row is not
  // rendered.
  const isCurrent = entry === current || (isFolded && current !== undefined && parts.includes(current))
  return (
    <li>
      <div>
        <button
          type="button"
          disabled={!target}
          title={title}
          aria-current={isCurrent ? 'location' : undefined}
          onClick={() => target && void goalOf(desk, target).then(goal => desk.view.change({ goal }))}
        >
          {title}
        </button>
        {children.length > 0 && (
          <IconButton
            size="small"
            icon={isFolded ? <ChevronRight /> : <ChevronDown />}
            label={title}
            aria-expanded={!isFolded}
            onClick={() => setFolded(!isFolded)}
          />
        )}
      </div>
      {children.length > 0 && !isFolded && <Entries desk={desk} entries={children} current={current} />}
    </li>
  )
}

/**
 * Parent before children, depth first: A with children B and C, then D, gives A, B, C, D. The
 * lookup of the current entry relies on this order.
 */
function withParts(entries: readonly OutlineEntry[]): OutlineEntry[] {
  return entries.flatMap(entry => [entry, ...withParts(entry.children)])
}

/** The last one that begins there or before. */
function entryAt({ pdf, texts }: PdfDesk, entries: readonly OutlineEntry[], { page, y }: PlaceOnPage): OutlineEntry | undefined {
  // Without a known matrix, y is flipped by the page height: on a page 800 high, a target at y 700
  // lies 100 below the top.
  const toView = texts.known(page)?.toView ?? [1, 0, 0, -1, 0, pdf.pages[page]!.height]
  // Entries without a target never match, and one without a point counts from the start of its
  // page. Before the first target the result is undefined.
  return entries.findLast(
    ({ target }) =>
      target && (target.page < page || (target.page === page && (!target.point || mapPoint(toView, target.point)[1] <= y + NEAR_PT))),
  )
}
