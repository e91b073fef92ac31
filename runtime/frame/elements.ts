// Builds elements in one expression.

type Content = Node | string | undefined | false
type Property = string | number | boolean | undefined

/** Properties that the element has are set, others become attributes; `undefined` and `false` attributes are left out. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Readonly<Record<string, Property>> = {},
  ...contents: Content[]
): HTMLElementTagNameMap[Tag] {
  const made = document.createElement(tag)
  for (const [name, value] of Object.entries(properties)) {
    if (value === undefined || value === false) continue
    if (name in made) Object.assign(made, { [name]: value })
    else made.setAttribute(name, String(value))
  }
  made.append(...contents.filter(content => content !== undefined && content !== false))
  return made
}

const SVG = 'http://www.w3.org/2000/svg'

/** A line drawing of 16 by 16 in the colour of the text around it. Without a `label` screen readers pass over it. */
export function drawing(path: string, className = '', label = ''): SVGElement {
  const picture = document.createElementNS(SVG, 'svg')
  picture.setAttribute('viewBox', '0 0 16 16')
  picture.setAttribute('class', `drawing ${className}`.trim())
  if (label) {
    picture.setAttribute('role', 'img')
    picture.setAttribute('aria-label', label)
  } else picture.setAttribute('aria-hidden', 'true')
  const line = document.createElementNS(SVG, 'path')
  line.setAttribute('d', path)
  picture.append(line)
  return picture
}
