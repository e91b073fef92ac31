// Tiles stand beside and below each other. Each is one button, which opens what it tells of.

import type { ReactNode, RefObject } from 'react'
import './tiles.css'

export interface TilesProps {
  className?: string
  list?: RefObject<HTMLUListElement | null>
  children: ReactNode
}

export function Tiles({ className = '', list, children }: TilesProps) {
  return (
    <ul ref={list} className={`tiles ${className}`}>
      {children}
    </ul>
  )
}

export interface TileProps {
  /** What sort of thing it is, at its top. */
  kind: string
  /** Beside the kind, at the end. */
  mark?: ReactNode
  title?: string
  text?: string
  /** In somebody else's words. */
  quotation?: string
  /** The tile's last line. */
  facts: ReactNode
  tip?: string
  isBusy?: boolean
  onOpen: () => void
}

export function Tile({ kind, mark, title, text, quotation, facts, tip, isBusy, onOpen }: TileProps) {
  return (
    <li>
      <button type="button" className="tile" data-tip={tip} aria-busy={isBusy} onClick={onOpen}>
        <span className="tile-top">
          <span>{kind}</span> {mark}
        </span>{' '}
        {title && (
          <span className="tile-title" dir="auto">
            {title}
          </span>
        )}{' '}
        {text && (
          <span className="tile-text" dir="auto">
            {text}
          </span>
        )}{' '}
        {quotation && (
          <span className="tile-quotation" dir="auto">
            {quotation}
          </span>
        )}{' '}
        <span className="tile-facts">{facts}</span>
      </button>
    </li>
  )
}
