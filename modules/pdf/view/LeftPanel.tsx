// The pages as small pictures, or the document's outline.

import { RotateCw, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { IconButton, ThumbnailList } from '../../../page/ui'
import { useStore } from '../../shared'
import type { OutlineEntry } from '../engine/messages'
import type { WantedPage } from '../reading/page-places'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from './desk'
import { beforeChange } from './mark-selected'
import { PageCanvas } from './PageCanvas'
import { goalOf } from './PageColumn'
import { useWantedPages } from './wanted-pages'

const THUMBNAIL_PX = 128

export function LeftPanel({ desk, name }: { desk: PdfDesk; name: 'pages' | 'outline' }) {
  const t = useStrings(PDF_STRINGS)
  return (
    <nav className="pdf-left" data-region="left" aria-label={t(name)}>
      <header>
        <h2>{t(name)}</h2>
        <IconButton size="small" icon={<X />} label={t('close')} onClick={() => desk.view.change({ left: undefined })} />
      </header>
      {name === 'pages' ? <PageList desk={desk} /> : <Outline desk={desk} entries={desk.pdf.outline} />}
    </nav>
  )
}

function PageList({ desk }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  const { marking, pdf, reader, view } = desk
  const pages = useWantedPages(desk)
  const { page: current, version } = useStore(view, state => ({ page: String(state.page), version: state.version }))
  const [picked, setPicked] = useState<readonly string[]>([])
  const selected = picked.includes(current) ? picked : [current]
  const isSelected = ({ page }: WantedPage): boolean => selected.includes(String(page))
  const arrange = (next: readonly WantedPage[]): void => {
    if (!pdf.isProtected && next.length > 0) beforeChange(desk, () => marking.arrange(next))
  }
  const turn = (): void => arrange(pages.map(wanted => (isSelected(wanted) ? { ...wanted, turns: (wanted.turns + 1) % 4 } : wanted)))
  const remove = (): void => arrange(pages.filter(wanted => !isSelected(wanted)))
  return (
    <>
      {!pdf.isProtected && (
        <div className="pdf-page-tools">
          <IconButton size="small" icon={<RotateCw />} label={t('turnPages')} shortcut="R" onClick={turn} />
          <IconButton
            size="small"
            icon={<Trash2 />}
            label={t('deletePages')}
            shortcut="Delete"
            disabled={selected.length === pages.length}
            onClick={remove}
          />
        </div>
      )}
      <ThumbnailList
        label={t('pages')}
        items={pages}
        keyOf={({ page }) => String(page)}
        nameOf={(_, index) => t('page', { number: index + 1 })}
        selected={selected}
        current={current}
        onSelect={(keys, key) => {
          setPicked(keys)
          view.change({ goal: { page: Number(key) } })
        }}
        onMove={(keys, before) => {
          const moved = pages.filter(({ page }) => keys.includes(String(page)))
          const others = pages.filter(wanted => !moved.includes(wanted))
          const at = before === undefined ? others.length : others.findIndex(({ page }) => String(page) === before)
          arrange(others.toSpliced(at, 0, ...moved))
        }}
        onKeyDown={({ key, ctrlKey }) => {
          if (key === 'Delete') remove()
          else if (key === 'r' && !ctrlKey) turn()
        }}
      >
        {({ page, turns }, { index, isNear }) => {
          const { width, height } = pdf.pages[page]!
          const isTurned = turns % 2 === 1
          return (
            <div className="pdf-thumbnail">
              <div className="ui-thumbnail" style={{ aspectRatio: isTurned ? `${height} / ${width}` : `${width} / ${height}` }}>
                <div
                  className="pdf-turned"
                  style={{
                    rotate: `${turns * 90}deg`,
                    width: isTurned ? `${(width / height) * 100}%` : '100%',
                    aspectRatio: `${width} / ${height}`,
                  }}
                >
                  {isNear && <PageCanvas reader={reader} page={page} scale={THUMBNAIL_PX / width} urgency={2} version={version} />}
                </div>
              </div>
              {index + 1}
            </div>
          )
        }}
      </ThumbnailList>
    </>
  )
}

function Outline({ desk, entries }: { desk: PdfDesk; entries: readonly OutlineEntry[] }) {
  return (
    <ul className="pdf-outline">
      {entries.map(({ title, target, children }, index) => (
        <li key={index}>
          <button
            type="button"
            disabled={!target}
            title={title}
            onClick={() => target && void goalOf(desk, target).then(goal => desk.view.change({ goal }))}
          >
            {title}
          </button>
          {children.length > 0 && <Outline desk={desk} entries={children} />}
        </li>
      ))}
    </ul>
  )
}
