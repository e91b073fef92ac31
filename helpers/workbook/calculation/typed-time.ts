// Times of day as users type them. The engine takes them for texts.

const TIME = /^\s*(\d{1,2}):(\d{2})(?::(\d{2}))?\s*([AP]M)?\s*$/i

/** As the cell holds it, in days, and the format that it gets from being typed so. Undefined for anything else. */
export function readTypedTime(input: string): { days: number; format: string } | undefined {
  const time = TIME.exec(input)
  if (!time) return undefined
  const [, hours, minutes, seconds, half] = time
  const hour = half ? (Number(hours) % 12) + (half.toUpperCase() === 'PM' ? 12 : 0) : Number(hours)
  return {
    days: (hour * 3600 + Number(minutes) * 60 + Number(seconds ?? 0)) / 86_400,
    format: `${hour < 24 ? 'h' : '[h]'}:mm${seconds ? ':ss' : ''}${half ? ' AM/PM' : ''}`,
  }
}
