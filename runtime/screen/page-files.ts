// The headers with which files of pages are sent: what they are, and what the page may do.

import { extname } from 'node:path'

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mjs': 'text/javascript',
  '.otf': 'font/otf',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

export function contentType(path: string): string {
  return TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'
}

export interface PagePolicy {
  nonce: string
  /** The port of the socket for large bytes. */
  port: number
  /** That the program serves. */
  schemes: readonly string[]
}

export function pageHeaders({ nonce, port, schemes }: PagePolicy): Record<string, string> {
  const own = schemes.map(scheme => ` ${scheme}:`).join('')
  return {
    'Content-Security-Policy': [
      `default-src 'none'`,
      `script-src 'self' 'wasm-unsafe-eval'`,
      `worker-src 'self'`,
      `style-src 'self' 'nonce-${nonce}'`,
      // Formulas and pasted texts bring them; what they may load is ruled by the other lines.
      `style-src-attr 'unsafe-inline'`,
      `img-src 'self' data: blob:${own}`,
      `media-src 'self' data: blob:${own}`,
      `font-src 'self' data:`,
      `connect-src 'self' ws://127.0.0.1:${port}`,
      `base-uri 'none'`,
      `form-action 'none'`,
      `frame-ancestors file:`,
    ].join('; '),
  }
}
