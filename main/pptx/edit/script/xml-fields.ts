import { readRoot } from '../../../office-graphics/markup'
import { XmlError, xmlParser } from '../../../office-graphics/xml'

/** Whether a text is one whole element with one of these names. Nothing else may get into a part as it is. */
export function isElementXml(value: unknown, ...names: readonly string[]): value is string {
  if (typeof value !== 'string' || !names.includes(readRoot(value)?.name ?? '')) return false
  try {
    xmlParser.parse(value)
    return true
  } catch (error) {
    if (error instanceof XmlError) return false
    throw error
  }
}
