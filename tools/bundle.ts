// How each sort of source becomes a part of the program.

import { readdirSync } from 'node:fs'
import { createHash } from 'node:crypto'
import { basename, join } from 'node:path'
import { build as bundle, type InputOptions } from 'rolldown'
import { type Plugin, build as buildPage, createLogger } from 'vite'
import { wordsInDocuments } from './page-words'
import { ROOT } from './prepare.mjs'

/** Packages with files of their own beside the code (WebAssembly, native libraries, data) stay where they were installed. */
export const EXTERNAL = [
  '@embedpdf/pdfium',
  '@napi-rs/keyring',
  '@tesseract.js-data/eng',
  '@tesseract.js-data/por',
  'harfbuzzjs',
  'tesseract.js-core',
]

/** Of these folders only what is used is carried along: their schemas, and the library for them, take long to load. */
const ONLY_WHAT_IS_USED = { moduleSideEffects: [{ test: /\/main\/xlsx\/contract\//, sideEffects: false }] }

/** On a slow machine every build would tell how long its parts took. */
const CHECKS = { bundlerTimings: false }

/** `input` tells the names of the programs and their files. */
export async function buildForNode(input: Record<string, string>, folder: string): Promise<void> {
  await bundle({
    ...common(input),
    platform: 'node',
    external: id => EXTERNAL.some(name => id === name || id.startsWith(`${name}/`)),
    output: { dir: folder, format: 'esm', sourcemap: true, entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
  })
}

/** helpers/<name>/main.ts as <name>.js, with its workers. */
export async function buildHelper(name: string, folder: string): Promise<void> {
  await buildForNode({ [name]: `helpers/${name}/main.ts`, ...workersBelow(`helpers/${name}`) }, folder)
}

export function workersBelow(folder: string): Record<string, string> {
  const files = readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.worker.ts'))
  return Object.fromEntries(files.map(name => [basename(name, '.ts'), join(folder, name)]))
}

/** A bridge script has no module loader around it, so each is one closed file. */
export async function buildBridge(file: string, folder: string): Promise<void> {
  const name = basename(file, '.ts')
  await bundle({
    ...common({ [name]: file }),
    platform: 'browser',
    output: { file: join(folder, `${name}.js`), format: 'iife', minify: true },
  })
}

/** One page has an old doctype on purpose: it lays lines out as word processors do. */
const PAGE_LOGGER = createLogger('warn')
const warn = PAGE_LOGGER.warn.bind(PAGE_LOGGER)
PAGE_LOGGER.warn = (text, options) => {
  if (!text.includes('non-conforming-doctype')) warn(text, options)
}

/** `source` has an index.html. */
export async function buildPageFolder(source: string, folder: string, plugins: Plugin[] = []): Promise<void> {
  await buildPage({
    root: join(ROOT, source),
    configFile: false,
    logLevel: 'warn',
    customLogger: PAGE_LOGGER,
    publicDir: false,
    plugins: [wordsInDocuments(), inSmallLetters(), ...plugins, preloadsPage()],
    build: {
      outDir: folder,
      emptyOutDir: true,
      target: 'chrome120',
      modulePreload: { polyfill: false },
      assetsInlineLimit: 0,
      chunkSizeWarningLimit: 4_000,
      // Of packages that are meant for servers as well: "use client" has no meaning here.
      rolldownOptions: { checks: { ...CHECKS, moduleLevelDirective: false }, treeshake: ONLY_WHAT_IS_USED },
    },
    worker: { rolldownOptions: { checks: CHECKS, treeshake: ONLY_WHAT_IS_USED } },
  })
}

/** Names of properties that the script could not have with escapes. */
const RARE_NAMES = /[{,][\u{10000}-\u{10ffff}]+:/u

/** The browser keeps the text of each script, and needs twice the memory when one letter is not among the first 256. */
function inSmallLetters(): Plugin {
  // A backslash that stands before such a letter already means nothing.
  const escaped = (code: string): string =>
    code.replace(
      /(?<!\\)((?:\\\\)*)\\?([^\0-\xff])/g,
      (_, before: string, letter: string) => `${before}\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
    )
  const inFew = (code: string): string => (RARE_NAMES.test(code) ? code : escaped(code))
  return {
    name: 'in-small-letters',
    generateBundle(_, files) {
      for (const file of Object.values(files)) {
        if (file.type === 'chunk') file.code = inFew(file.code)
        else if (file.fileName.endsWith('.js')) file.source = inFew(String(file.source))
      }
    },
  }
}

/** Where the first script has something to begin, it imports the page itself as "show-page", which is on its way together with it. */
function preloadsPage(): Plugin {
  return {
    name: 'preloads-page',
    transformIndexHtml: {
      order: 'post',
      handler(_, { chunk, bundle = {} }) {
        const page = (chunk?.dynamicImports ?? []).map(name => bundle[name]).find(next => next?.name === 'show-page')
        if (page?.type !== 'chunk') return []
        const link = (rel: string, file: string) => ({ tag: 'link', attrs: { rel, crossorigin: true, href: `/${file}` } })
        // Of two equal rules that of the page counts, so its styles come last.
        return [...page.imports.map(name => bundle[name]), page].flatMap(part =>
          part?.type === 'chunk'
            ? [link('modulepreload', part.fileName), ...[...(part.viteMetadata?.importedCss ?? [])].map(file => link('stylesheet', file))]
            : [],
        )
      },
    },
  }
}

/** Code of pages as one closed file, with its style sheets as texts, for a page that is nobody's. */
export async function buildPageScript(file: string, folder: string): Promise<void> {
  const name = basename(file, '.ts')
  await buildPage({
    root: ROOT,
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    // Workers are not there: who asks for one finds nothing at this address.
    define: { 'process.env.NODE_ENV': '"production"', 'import.meta.url': '"https://page.invalid/"' },
    build: {
      outDir: folder,
      target: 'chrome120',
      lib: { entry: join(ROOT, file), formats: ['iife'], name: 'script', fileName: () => `${name}.js` },
      rolldownOptions: { checks: { moduleLevelDirective: false } },
    },
  })
}

/** The document around all pages is one file, which the browser loads by itself while it starts. Beside it lies what hears their keys. */
export async function buildFrame(folder: string): Promise<void> {
  await buildPageFolder('runtime/frame', folder, [inOneFile()])
  await buildBridge('runtime/presses/in-page.ts', folder)
}

/** Puts scripts and styles into the page, and allows nothing but these. */
function inOneFile(): Plugin {
  return {
    name: 'in-one-file',
    enforce: 'post',
    generateBundle(_, files) {
      const page = files['index.html'] as { source: string }
      const allowed = { script: '', style: '' }
      let elements = ''
      for (const file of Object.values(files)) {
        if (file.fileName === 'index.html') continue
        delete files[file.fileName]
        const [name, text] = file.type === 'chunk' ? (['script', file.code] as const) : (['style', String(file.source)] as const)
        allowed[name] += ` 'sha256-${createHash('sha256').update(text).digest('base64')}'`
        elements += `<${name}${name === 'script' ? ' type="module"' : ''}>${text}</${name}>\n`
      }
      const policy = `default-src 'none'; script-src${allowed.script}; style-src${allowed.style}; img-src file: data:; frame-src https:`
      page.source = page.source
        .replace(/<(?:script|link) [^>]*assets\/[^>]*>(?:<\/script>)?\s*/g, '')
        .replace('</head>', () => `<meta http-equiv="Content-Security-Policy" content="${policy}">\n${elements}</head>`)
    },
  }
}

function common(input: Record<string, string>): InputOptions {
  return {
    cwd: ROOT,
    input,
    logLevel: 'warn',
    checks: CHECKS,
    treeshake: ONLY_WHAT_IS_USED,
    transform: { define: { 'process.env.NODE_ENV': '"production"' } },
  }
}
