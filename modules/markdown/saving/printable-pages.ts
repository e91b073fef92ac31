// The preview as a document of its own, for the printer: its styles and fonts stand in it.

import mathFont from '@fontsource/noto-sans-math/files/noto-sans-math-latin-400-normal.woff2?url'
import { toBase64 } from '../../../main/office-graphics/base64'
import boxStyles from '../../../page/ui/fields.css?inline'
import tokens from '../../../page/ui/tokens.css?inline'
import textStyles from '../text.css?inline'
import printStyles from './print.css?inline'

const POLICY = "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:"

/** `body` is clean. Pictures still have the program's own addresses; the host puts their bytes in. */
export async function printablePages(title: string, body: string): Promise<string> {
  const font = body.includes('<math') ? await mathFontFace() : ''
  const head = document.createElement('head')
  head.innerHTML = `<meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${POLICY}"><title></title>`
  head.querySelector('title')!.textContent = title
  const styles = [tokens, boxStyles, textStyles, printStyles, font].join('\n')
  const { lang, dir } = document.documentElement
  return `<!doctype html><html lang="${lang}" dir="${dir}" data-theme="light">${head.outerHTML}<style>${styles}</style><body><article class="markdown-text">${body}</article></body></html>`
}

async function mathFontFace(): Promise<string> {
  const bytes = new Uint8Array(await (await fetch(mathFont)).arrayBuffer())
  return `@font-face { font-family: 'Noto Sans Math'; src: url(data:font/woff2;base64,${toBase64(bytes)}) }`
}
