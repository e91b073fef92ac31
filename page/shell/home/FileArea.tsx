// A titled list of files with its tools; in place of the list, the reason why there is none.

import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '../strings'
import { Spinner } from '../../ui'
import { EmptyBlock } from '../patterns'
import { fileCountKey } from './file-texts'
import { FileTable, type FileTableProps } from './FileTable'
import './file-area.css'

export interface FileAreaProps extends Omit<FileTableProps, 'label' | 'entries'> {
  title: string
  /** Nothing while the first answer is on its way. */
  entries?: FileTableProps['entries']
  /** All files, loaded or not. */
  total: number
  tools: ReactNode
  empty: { icon: LucideIcon; text: string }
}

export function FileArea({ title, entries, total, tools, empty, ...table }: FileAreaProps) {
  const { t } = useI18n()
  return (
    <section className="file-area" aria-label={title}>
      <div className="file-tools">
        <h2 className="home-heading">
          {title} {entries && <span>{t(fileCountKey(total), { n: total })}</span>}
        </h2>
        {tools}
      </div>
      {!entries && (
        <div className="file-wait">
          <Spinner />
        </div>
      )}
      {entries?.length === 0 && <EmptyBlock {...empty} />}
      {entries !== undefined && entries.length > 0 && <FileTable label={title} entries={entries} {...table} />}
    </section>
  )
}
