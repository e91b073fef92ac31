/**
 * Turns channels from 0 to 1 into a CSS colour: [0.12, 0.36, 0.66] gives rgb(31 92 168).
 */
export function cssColor(color: readonly number[]): string {
  return `rgb(${color.map(part => Math.round(part * 255)).join(' ')})`
}
