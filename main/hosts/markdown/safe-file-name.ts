const UNSAFE_SIGNS = /[/\\:*?"<>|]/g
const NAME_MAX = 80

/** Without an extension; empty when nothing is left, or no text was given. */
export function safeFileName(name: unknown): string {
  return typeof name === 'string' ? name.replace(UNSAFE_SIGNS, '_').slice(0, NAME_MAX).trim() : ''
}
