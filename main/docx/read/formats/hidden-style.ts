// Whether paragraphs that name no style are hidden text.

import type { StyleMap } from '../../model'

/** Asked for every paragraph, so the answer stays with its styles. */
const known = new WeakMap<StyleMap, boolean>()

export function defaultParaVanish(styles: StyleMap): true | undefined {
  let isHidden = known.get(styles)
  if (isHidden === undefined) {
    const standard = [...styles.values()].find(style => style.isDefault && style.type === 'paragraph')
    isHidden = standard?.display?.vanish === true
    known.set(styles, isHidden)
  }
  return isHidden || undefined
}
