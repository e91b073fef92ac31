// Palettes for charts, made of the accent colours of a presentation's theme.

import { ACCENT_SLOTS } from '../../office-graphics/colors'
import type { Theme } from '../../pptx/model'
import type { ChartPalette } from '../../hosts/slides/channels'

const FALLBACK_ACCENTS = ['#4472C4', '#ED7D31', '#A5A5A5', '#FFC000', '#5B9BD5', '#70AD47']
const LEAST_ACCENTS = 3
/** Towards black, and towards white. */
const DARKER = 0.25
const LIGHTER = [0.25, 0.45, 0.65]

/** The first one leaves a chart the colours of its theme. */
export function chartPalettes(theme: Theme | undefined): ChartPalette[] {
  const known = ACCENT_SLOTS.flatMap(slot => theme?.colors[slot] ?? [])
  const accents = known.length >= LEAST_ACCENTS ? known : FALLBACK_ACCENTS
  return [
    { key: 'default', colors: [] },
    { key: 'colorful', colors: accents },
    { key: 'colorful2', colors: [...accents.slice(LEAST_ACCENTS), ...accents.slice(0, LEAST_ACCENTS)] },
    ...accents.map((accent, index) => ({ key: `mono-accent${index + 1}`, colors: shadesOf(accent) })),
  ]
}

function shadesOf(color: string): string[] {
  return [mixed(color, 0, DARKER), color, ...LIGHTER.map(share => mixed(color, 255, share))]
}

function mixed(color: string, target: number, share: number): string {
  const channels = [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
  const mixedChannels = channels.map(channel => Math.round(channel + (target - channel) * share))
  return `#${mixedChannels
    .map(channel => channel.toString(16).padStart(2, '0'))
    .join('')
    .toUpperCase()}`
}
