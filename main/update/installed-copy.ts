// The program's own folder, in which each version has one of its own. A link names the version that starts:
//
//   tarvon-office/
//     tarvon-office        starts what "current" points to
//     current -> versions/0.2.0
//     versions/0.2.0/      package.json, build/, node_modules/, node
//
// A new version is unpacked, tried, and only then does the link change, in one step. Whatever fails before leaves the old one as it was.

import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream, existsSync, lstatSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { access, constants, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { execFile } from 'node:child_process'
import { CodedError } from '../../common'
import type { Feed, ReleaseFile } from './feed'

export class InstallError extends CodedError<'damaged' | 'not-answered' | 'does-not-start'> {}

const CURRENT = 'current'
const ARCHIVE = '.tar.gz'
const UNPACKED = '.part'
const TRIAL_MS = 60_000
const run = promisify(execFile)

export class InstalledCopy {
  /** `program`: the folder of the running version. */
  private constructor(
    private readonly root: string,
    private readonly program: string,
  ) {}

  /** Nothing for a copy that cannot replace itself: one of the system's packages, or in a folder that this user may not change. */
  static async of(program: string): Promise<InstalledCopy | undefined> {
    const root = dirname(dirname(program))
    const link = lstatSync(join(root, CURRENT), { throwIfNoEntry: false })
    if (!link?.isSymbolicLink() || basename(dirname(program)) !== 'versions') return undefined
    try {
      await Promise.all([root, join(root, 'versions')].map(folder => access(folder, constants.W_OK)))
      return new InstalledCopy(root, program)
    } catch {
      return undefined
    }
  }

  get launcher(): string {
    return join(this.root, basename(this.root))
  }

  /** Downloads, checks, unpacks and tries the new version. It starts once `use` has been called. */
  async prepare({ baseUrl }: Feed, version: string, file: ReleaseFile, onProgress: (percent: number) => void): Promise<void> {
    const folder = this.#folderOf(version)
    const [archive, unpacked] = [folder + ARCHIVE, folder + UNPACKED]
    try {
      await download(new URL(file.url, baseUrl), archive, file, onProgress)
      await rm(unpacked, { recursive: true, force: true })
      await mkdir(unpacked)
      await run('tar', ['-xzf', archive, '-C', unpacked, '--strip-components=1', '--no-same-owner'])
      await tryToStart(unpacked)
      // After a power cut the link might name a version whose files are empty.
      await run('sync', ['-f', unpacked])
      await rm(folder, { recursive: true, force: true })
      await rename(unpacked, folder)
    } finally {
      await Promise.all([archive, unpacked].map(path => rm(path, { recursive: true, force: true })))
    }
  }

  /** At the end of the program, which waits for nothing. */
  use(version: string): void {
    if (!existsSync(this.#folderOf(version))) return
    const link = join(this.root, `${CURRENT}.new`)
    rmSync(link, { force: true })
    symlinkSync(join('versions', version), link)
    renameSync(link, join(this.root, CURRENT))
  }

  /** The version before this one stays, for a way back by hand. What an interrupted update has left goes. */
  async removeOldVersions(): Promise<void> {
    const versions = join(this.root, 'versions')
    const others = (await readdir(versions)).filter(name => name !== basename(this.program))
    const whole = others.filter(name => !name.endsWith(ARCHIVE) && !name.endsWith(UNPACKED))
    const byAge = whole.toSorted((a, b) => lstatSync(join(versions, b)).mtimeMs - lstatSync(join(versions, a)).mtimeMs)
    for (const name of others) if (name !== byAge[0]) await rm(join(versions, name), { recursive: true, force: true })
  }

  #folderOf(version: string): string {
    return join(this.root, 'versions', version)
  }
}

/** Nothing of a file that is not the announced one is kept. */
async function download(url: URL, path: string, { sizeBytes, sha512 }: ReleaseFile, onProgress: (percent: number) => void): Promise<void> {
  const response = await fetch(url, { redirect: 'error' })
  if (!response.ok || !response.body) throw new InstallError('not-answered', `${url.pathname}: ${response.status}`)
  let received = 0
  const counted = new Transform({
    transform(chunk: Uint8Array, _, next) {
      received += chunk.length
      onProgress((received / sizeBytes) * 100)
      next(received > sizeBytes ? new InstallError('damaged') : null, chunk)
    },
  })
  await pipeline(Readable.fromWeb(response.body as never), counted, createWriteStream(path))
  const hash = createHash('sha512')
  await pipeline(createReadStream(path), hash)
  if (received !== sizeBytes || hash.digest('base64') !== sha512) throw new InstallError('damaged')
}

/** On this machine, with its libraries. */
async function tryToStart(folder: string): Promise<void> {
  try {
    await run(join(folder, 'node'), [join(folder, 'build/main/start.js'), '--self-test'], { timeout: TRIAL_MS })
  } catch (error) {
    throw new InstallError('does-not-start', error instanceof Error ? error.message : '')
  }
}
