// What the panels at a document's side are made of: groups with a title, fields with a label above them, and rows of both.

import { ChevronRight } from 'lucide-react'
import { useId, type ReactNode } from 'react'
import './panel.css'

export interface PanelGroupProps {
  title: string
  /** At the end of the title's line: how things stand, or a button. */
  aside?: ReactNode
  /** A group that can be closed: its title is a button then. */
  isOpen?: boolean
  onToggle?: (isOpen: boolean) => void
  children?: ReactNode
}

export function PanelGroup({ title, aside, isOpen = true, onToggle, children }: PanelGroupProps) {
  const id = useId()
  return (
    <section className="panel-group" aria-labelledby={id}>
      <div className="panel-group-head">
        <h3 id={id}>
          {onToggle ? (
            <button type="button" aria-expanded={isOpen} onMouseDown={event => event.preventDefault()} onClick={() => onToggle(!isOpen)}>
              <ChevronRight aria-hidden />
              {title}
            </button>
          ) : (
            title
          )}
        </h3>
        {aside}
      </div>
      {isOpen && children}
    </section>
  )
}

/** Things of equal width beside each other. */
export function PanelRow({ children }: { children: ReactNode }) {
  return <div className="panel-row">{children}</div>
}

/** One control with its label above it. */
export function Field({ label, children }: { label: string; children: ReactNode }) {
  return (
    <label className="panel-field">
      <span>{label}</span>
      {children}
    </label>
  )
}

/** `Segments` and others with several parts, which tell their label themselves. */
export function FieldGroup({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="panel-field">
      <span aria-hidden>{label}</span>
      {children}
    </div>
  )
}

/** A check box with its words. */
export function Option({ children }: { children: ReactNode }) {
  return <label className="panel-option">{children}</label>
}
