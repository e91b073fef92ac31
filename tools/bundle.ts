// How each sort of source becomes a part of the program.

import { basename, join } from 'node:path'
import { build as bundle, type InputOptions } from 'rolldown'
import { type Plugin, build as buildPage } from 'vite'
import { ROOT } from './prepare.mjs'

/** Packages with files of their own beside the code (WebAssembly, native libraries, data) stay where they were installed. */
const EXTERNAL = [
  '@embedpdf/pdfium',
  '@ironcalc/wasm',
  '@jsquash/jpeg',
  '@napi-rs/keyring',
  'fontkit',
  'harfbuzzjs',
  'officecrypto-tool',
  'pdfjs-dist',
  'word-extractor',
]

/** `input` tells the names of the programs and their files. */
export async function buildForNode(input: Record<string, string>, folder: string): Promise<void> {
  await bundle({
    ...common(input),
    platform: 'node',
    external: id => EXTERNAL.some(name => id === name || id.startsWith(`${name}/`)),
    output: { dir: folder, format: 'esm', sourcemap: true, entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
  })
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

/** `source` has an index.html. */
export async function buildPageFolder(source: string, folder: string, plugins: Plugin[] = []): Promise<void> {
  await buildPage({
    root: join(ROOT, source),
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins,
    build: {
      outDir: folder,
      emptyOutDir: true,
      target: 'chrome120',
      modulePreload: { polyfill: false },
      assetsInlineLimit: 0,
      chunkSizeWarningLimit: 4_000,
      // Of packages that are meant for servers as well: "use client" has no meaning here.
      rolldownOptions: { checks: { moduleLevelDirective: false } },
    },
  })
}

/** The document around all pages is one file, since every window waits for it. */
export async function buildFrame(folder: string): Promise<void> {
  await buildPageFolder('runtime/frame', folder, [inOneFile()])
}

function inOneFile(): Plugin {
  return {
    name: 'in-one-file',
    enforce: 'post',
    generateBundle(_, files) {
      const page = files['index.html']!
      if (page.type !== 'asset') return
      let html = String(page.source)
      for (const file of Object.values(files)) {
        if (file === page) continue
        delete files[file.fileName]
        const isScript = file.type === 'chunk'
        const text = isScript ? file.code.replaceAll('</script', String.raw`<\/script`) : String(file.source)
        const tag = new RegExp(`<(?:script|link)[^>]*${basename(file.fileName)}"[^>]*>(?:</script>)?`)
        html = html.replace(tag, '')
        const element = isScript ? `<script type="module" nonce="%NONCE%">${text}</script>` : `<style nonce="%NONCE%">${text}</style>`
        html = html.replace('</head>', () => `${element}</head>`)
      }
      page.source = html
    },
  }
}

function common(input: Record<string, string>): InputOptions {
  return { cwd: ROOT, input, logLevel: 'warn', transform: { define: { 'process.env.NODE_ENV': '"production"' } } }
}
