// A small square that shows which edges of the cells get a line.

import type { BorderChoice } from '../../editing/formats'

/**
 * Lines in a box of 24: the outer ones run at 3 and 21, the inner ones through the middle at 12.
 */
const EDGES = { top: 'M3 3h18', bottom: 'M3 21h18', left: 'M3 3v18', right: 'M21 3v18', across: 'M3 12h18', down: 'M12 3v18' }
const OUTER = ['top', 'bottom', 'left', 'right']

export function BorderIcon({ edges }: { edges: BorderChoice }) {
  const isDrawn = (edge: string): boolean => {
    if (edges === 'all' || edges === edge) return true
    // "inner" draws `across` and `down`, "outer" the other four. A single name such as "left" was
    // matched above and matches neither here, so the remaining edges stay faint and dotted.
    return OUTER.includes(edge) ? edges === 'outer' : edges === 'inner'
  }
  return (
    <svg viewBox="0 0 24 24" fill="none" stroke="currentColor" strokeLinecap="square" aria-hidden>
      {Object.entries(EDGES).map(([edge, path]) => (
        <path
          key={edge}
          d={path}
          strokeWidth={isDrawn(edge) ? 2 : 1}
          opacity={isDrawn(edge) ? 1 : 0.35}
          strokeDasharray={isDrawn(edge) ? undefined : '1 3'}
        />
      ))}
    </svg>
  )
}
