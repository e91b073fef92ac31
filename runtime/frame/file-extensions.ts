// Names of files and the kinds that a dialog offers.

import type { FileFilter } from '../types'

export function isMatch(name: string, filter: FileFilter | undefined): boolean {
  return !filter || filter.extensions.includes('*') || hasExtensionOf(name, [filter])
}

export function hasExtensionOf(name: string, filters: readonly FileFilter[]): boolean {
  const extensions = filters.flatMap(filter => filter.extensions)
  return extensions.some(extension => extension !== '*' && name.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
}

/** With its point; only endings that look like one count, so that "12.03.2026" has none. */
export function extensionOf(name: string): string {
  return /\.[a-z][a-z0-9]{0,7}$/i.exec(name)?.[0] ?? ''
}

export function withExtensionOf(name: string, filters: readonly FileFilter[], chosen: FileFilter | undefined): string {
  const extension = chosen?.extensions[0]
  if (!extension || extension === '*' || name === '' || isMatch(name, chosen) || !hasExtensionOf(name, filters)) return name
  return `${name.slice(0, name.lastIndexOf('.'))}.${extension}`
}
