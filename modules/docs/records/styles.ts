// Finds styles by what the file says of them.

interface NamedStyle {
  name: string
  type: string
  isDefault?: boolean
}

/** Programs write the names of their own styles with capitals or without. */
export function styleNamed<Style extends NamedStyle>(styles: ReadonlyMap<string, Style>, name: string): Style | undefined {
  return [...styles.values()].find(style => style.name.toLowerCase() === name.toLowerCase())
}

/** The one of paragraphs that name none. */
export function defaultStyle<Style extends NamedStyle>(styles: ReadonlyMap<string, Style>): Style | undefined {
  return [...styles.values()].find(({ isDefault, type }) => isDefault && type === 'paragraph')
}
