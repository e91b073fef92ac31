// The arguments that a model wrote for a tool. Some models forget to escape the quotes inside a text.

export interface ToolInput {
  /** Empty when there is an error. */
  input: unknown
  error?: string
}

export function parseToolInput(text: string): ToolInput {
  if (!text.trim()) return { input: {} }
  try {
    return { input: JSON.parse(text) }
  } catch (error) {
    try {
      return { input: JSON.parse(repairUnescapedQuotes(text)) }
    } catch {
      return { input: {}, error: `${(error as Error).message}; raw: ${text.slice(0, 500)}` }
    }
  }
}

/** A quote ends a text only where JSON can go on after it. */
function repairUnescapedQuotes(json: string): string {
  let repaired = ''
  let isInText = false
  for (let at = 0; at < json.length; at++) {
    const character = json[at]!
    if (isInText && character === '\\') {
      repaired += character + (json[++at] ?? '')
    } else if (character !== '"') {
      repaired += character
    } else if (!isInText) {
      isInText = true
      repaired += character
    } else if (endsText(json, at + 1)) {
      isInText = false
      repaired += character
    } else {
      repaired += '\\"'
    }
  }
  return repaired
}

function endsText(json: string, from: number): boolean {
  let at = from
  while (at < json.length && ' \t\r\n'.includes(json[at]!)) at++
  return at === json.length || ',}]:'.includes(json[at]!)
}
