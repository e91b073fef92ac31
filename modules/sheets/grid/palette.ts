// The colours of the grid itself, from the page's design tokens, and those of cells as they are readable on them.

import { contrast, fromHsl, hexRgb, luminance, rgbHex, toHsl, type Rgb } from '../../../main/office-graphics/colors'

export interface Palette {
  isDark: boolean
  surface: string
  heading: string
  text: string
  muted: string
  gridline: string
  accent: string
  selected: string
  /** The colour over the selected cells. */
  tint: string
  /** The colours of references in formulas, one after the other. */
  references: readonly string[]
  danger: string
}

const TOKENS = {
  surface: '--color-surface',
  heading: '--color-window',
  text: '--color-text',
  muted: '--color-muted',
  gridline: '--color-border',
  accent: '--color-accent',
  selected: '--color-selected',
  danger: '--color-danger',
}

const READABLE = 4.5
const GREY = 0.1
const PLAIN_ON_DARK = 0.92

/** `light-dark` in a token is settled only where it is used as a colour. */
export function readPalette(element: HTMLElement): Palette {
  const probe = element.appendChild(document.createElement('span'))
  const colorOf = (token: string): string => {
    probe.style.color = `var(${token})`
    return getComputedStyle(probe).color
  }
  const colors = Object.fromEntries(Object.entries(TOKENS).map(([name, token]) => [name, colorOf(token)])) as Record<
    keyof typeof TOKENS,
    string
  >
  const references = [1, 2, 3, 4, 5].map(number => colorOf(`--color-reference-${number}`))
  probe.remove()
  const isDark = luminance(rgbOf(colors.surface)) < 0.5
  return { ...colors, isDark, references, tint: withAlpha(colors.accent, 0.12) }
}

export function withAlpha(color: string, alpha: number): string {
  return `rgba(${rgbOf(color).join(', ')}, ${alpha})`
}

const readable = new Map<string, string>()

/** The colour itself, or one of its kind that can be read on the background. Files know nothing of dark pages. */
export function readableOn(background: string, color: string): string {
  const key = `${background} ${color}`
  const known = readable.get(key)
  if (known) return known
  const found = shiftUntilReadable(rgbOf(background), rgbOf(color))
  if (readable.size > 2_000) readable.clear()
  readable.set(key, found)
  return found
}

function shiftUntilReadable(background: Rgb, color: Rgb): string {
  const isOnDark = luminance(background) < 0.18
  const { hue, saturation, lightness } = toHsl(color)
  // Black is the colour of plain text: on dark paper that is nearly white.
  if (isOnDark && saturation < GREY && contrast(background, color) < READABLE) {
    return `#${rgbHex(fromHsl({ hue, saturation, lightness: PLAIN_ON_DARK - lightness / 2 }))}`
  }
  let shifted = color
  for (let step = 1; step <= 20 && contrast(background, shifted) < READABLE; step++) {
    const shiftedLightness = isOnDark ? lightness + ((1 - lightness) * step) / 20 : lightness * (1 - step / 20)
    shifted = fromHsl({ hue, saturation, lightness: shiftedLightness })
  }
  return `#${rgbHex(shifted)}`
}

function rgbOf(color: string): Rgb {
  const hex = color.startsWith('#') ? hexRgb(color.slice(1, 7)) : undefined
  if (hex) return hex
  const [red = 0, green = 0, blue = 0] = (color.match(/[\d.]+/g) ?? []).map(Number)
  return [red, green, blue]
}
