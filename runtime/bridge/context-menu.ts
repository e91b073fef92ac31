// A right click that the page leaves to the program, with what a menu needs to know.

export interface MenuRequest {
  x: number
  y: number
  isEditable: boolean
  selectedText: string
}

export function reportContextMenu(page: Window, report: (request: MenuRequest) => void): void {
  page.addEventListener('contextmenu', event => {
    if (event.defaultPrevented) return
    event.preventDefault()
    const field = event.composedPath()[0]
    report({ x: event.clientX, y: event.clientY, isEditable: isEditable(field), selectedText: selectedText(field) })
  })
}

function isEditable(target: EventTarget | undefined): boolean {
  if (isTextField(target)) return !target.readOnly && !target.disabled
  return target instanceof HTMLElement && target.isContentEditable
}

/** The document's selection does not tell what is selected inside a field. */
function selectedText(target: EventTarget | undefined): string {
  if (!isTextField(target)) return String(getSelection() ?? '')
  return target.type === 'password' ? '' : target.value.slice(target.selectionStart ?? 0, target.selectionEnd ?? 0)
}

function isTextField(target: EventTarget | undefined): target is HTMLInputElement | HTMLTextAreaElement {
  return (
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLInputElement && !/^(?:button|checkbox|radio|range|file|color|submit|reset|image)$/.test(target.type))
  )
}
