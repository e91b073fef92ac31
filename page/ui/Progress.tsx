import './progress.css'

export interface ProgressProps {
  done: number
  /** 0 while nobody knows. */
  total: number
  label?: string
}

/** How far something long is. */
export function Progress({ done, total, label }: ProgressProps) {
  return <progress className="ui-progress" value={total > 0 ? done : undefined} max={total > 0 ? total : undefined} aria-label={label} />
}
