// What a page tells stands in cards: pairs of a label and a value, tables, and grey bars while it is on its way.

import { useId, type ReactNode } from 'react'
import './cards.css'

export interface CardProps {
  title: string
  /** At the end of the title's line. */
  aside?: ReactNode
  isBusy?: boolean
  children?: ReactNode
}

export function Card({ title, aside, isBusy, children }: CardProps) {
  const id = useId()
  return (
    <section className="card" aria-labelledby={id} aria-busy={isBusy}>
      <header>
        <h2 id={id}>{title}</h2>
        {aside}
      </header>
      {children}
    </section>
  )
}

/** Parts of a card are divided by lines. */
export function CardPart({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="card-part">
      <h3>{title}</h3>
      {children}
    </div>
  )
}

/** In two columns that are read downwards, where there is room. */
export function Pairs({ children }: { children: ReactNode }) {
  return <dl className="pairs">{children}</dl>
}

/** `isWide`: a long value, which takes both columns. `lang`: of a value that is not in the page's own language. */
export function Pair({ label, isWide, lang, children }: { label: string; isWide?: boolean; lang?: string; children: ReactNode }) {
  return (
    <div data-wide={isWide ? '' : undefined}>
      <dt>{label}</dt>
      <dd lang={lang}>{children}</dd>
    </div>
  )
}

export interface DataTableProps {
  caption: string
  /** Where a heading above the table says the same. */
  hasHiddenCaption?: boolean
  columns: readonly { key: string; label: string; isNumeric?: boolean; isHidden?: boolean }[]
  lang?: string
  /** The rows. */
  children: ReactNode
}

export function DataTable({ caption, hasHiddenCaption, columns, lang, children }: DataTableProps) {
  return (
    <div className="data-table">
      <table lang={lang}>
        <caption className={hasHiddenCaption ? 'only-read' : undefined}>{caption}</caption>
        <thead>
          <tr>
            {columns.map(({ key, label, isNumeric, isHidden }) => (
              <th key={key} scope="col" data-numeric={isNumeric ? '' : undefined}>
                {isHidden ? <span className="only-read">{label}</span> : label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>{children}</tbody>
      </table>
    </div>
  )
}

/** What is done with all that stands above it; it stays in sight. The next step comes last. */
export function ActionLine({ children }: { children: ReactNode }) {
  return <div className="action-line">{children}</div>
}

/** Stands where something will be. */
export function Bars({ lines = 3 }: { lines?: number }) {
  return (
    <div className="bars" aria-hidden>
      {Array.from({ length: lines }, (_, index) => (
        <span key={index} />
      ))}
    </div>
  )
}
