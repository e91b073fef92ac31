// Colours as the page tells them.

import { textOf } from '../record-text'
import { CfEditError } from './errors'

const HEX = /^#?([0-9a-f]{6})(?:[0-9a-f]{2})?$/i
const CHANNELS = /^rgba?\(\s*(\d+)[,\s]+(\d+)[,\s]+(\d+)/i

/** "#RRGGBB", from that form or from one such as "rgb(255, 0, 0)". Nothing for any other text. */
export function parseColor(text: unknown): string | undefined {
  const color = textOf(text).trim()
  const hex = HEX.exec(color)?.[1]
  if (hex) return `#${hex.toUpperCase()}`
  const channels = CHANNELS.exec(color)?.slice(1)
  return channels && `#${channels.map(channel => toHex(Math.min(Number(channel), 255))).join('')}`
}

/** `kind` is what is coloured, for the message. */
export function readColor(text: unknown, fallback: string, kind: string): string {
  const color = parseColor(text ?? fallback)
  if (!color) throw new CfEditError(`The ${kind} color "${textOf(text)}" cannot be saved.`)
  return color
}

function toHex(channel: number): string {
  return channel.toString(16).toUpperCase().padStart(2, '0')
}
