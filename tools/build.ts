// Builds the program into build/:
//
//   main/start.js        main/start.ts, with what it loads later beside it; every main/**/*.worker.ts as <name>.worker.js
//   resources/bridge/    bridge/<kind>.ts, the script that runs before the pages of that kind
//   resources/pages/     page/<name>, modules/<name> and runtime/frame: every folder with an index.html
//   resources/native/    helpers/<name>/main.ts as <name>.js, with its workers
//   resources/           the files of resources/, copied

import { cpSync, existsSync, readdirSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { build as bundle, type InputOptions } from 'rolldown'
import { build as buildPage } from 'vite'
import { ROOT, markBuilt } from './prepare.mjs'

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

const OUT = join(ROOT, 'build')
const RESOURCES = join(OUT, 'resources')

rmSync(OUT, { recursive: true, force: true })
await Promise.all([buildMain(), buildBridges(), ...pageFolders().map(buildPageFolder), ...helperNames().map(buildHelper)])
if (existsSync(join(ROOT, 'resources'))) cpSync(join(ROOT, 'resources'), RESOURCES, { recursive: true })
markBuilt()

async function buildMain(): Promise<void> {
  if (!existsSync(join(ROOT, 'main/start.ts'))) return
  await buildForNode({ start: 'main/start.ts', ...workersBelow('main') }, join(OUT, 'main'))
}

async function buildHelper(name: string): Promise<void> {
  await buildForNode({ [name]: `helpers/${name}/main.ts`, ...workersBelow(`helpers/${name}`) }, join(RESOURCES, 'native'))
}

async function buildForNode(input: Record<string, string>, folder: string): Promise<void> {
  await bundle({
    ...common(input),
    platform: 'node',
    external: id => EXTERNAL.some(name => id === name || id.startsWith(`${name}/`)),
    output: { dir: folder, format: 'esm', sourcemap: true, entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
  })
}

/** A bridge script has no module loader around it, so each is one closed file. */
async function buildBridges(): Promise<void> {
  for (const file of filesIn('bridge').filter(name => /^[a-z-]+\.ts$/.test(name) && name !== 'index.ts')) {
    const name = basename(file, '.ts')
    await bundle({
      ...common({ [name]: `bridge/${file}` }),
      platform: 'browser',
      output: { file: join(RESOURCES, 'bridge', `${name}.js`), format: 'iife', minify: true },
    })
  }
}

async function buildPageFolder(folder: string): Promise<void> {
  await buildPage({
    root: join(ROOT, folder),
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      outDir: join(RESOURCES, 'pages', basename(folder)),
      emptyOutDir: true,
      target: 'chrome120',
      modulePreload: { polyfill: false },
      assetsInlineLimit: 0,
      chunkSizeWarningLimit: 4_000,
    },
  })
}

function common(input: Record<string, string>): InputOptions {
  return { cwd: ROOT, input, logLevel: 'warn', define: { 'process.env.NODE_ENV': '"production"' } } as InputOptions
}

function pageFolders(): string[] {
  const candidates = [...['page', 'modules'].flatMap(folder => filesIn(folder).map(name => `${folder}/${name}`)), 'runtime/frame']
  return candidates.filter(folder => existsSync(join(ROOT, folder, 'index.html')))
}

function helperNames(): string[] {
  return filesIn('helpers').filter(name => existsSync(join(ROOT, 'helpers', name, 'main.ts')))
}

function workersBelow(folder: string): Record<string, string> {
  const files = readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.worker.ts'))
  return Object.fromEntries(files.map(name => [basename(name, '.ts'), join(folder, name)]))
}

function filesIn(folder: string): string[] {
  return existsSync(join(ROOT, folder)) ? readdirSync(join(ROOT, folder)) : []
}
