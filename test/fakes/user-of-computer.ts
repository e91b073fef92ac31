import { syncBuiltinESMExports } from 'node:module'
import os from 'node:os'
import { onTestFinished } from 'vitest'

const { userInfo } = os

/** What the system calls him until the test ends; `null` where it knows him by a number alone. Threads still hear the truth. */
export function nameUserOfComputer(username: string | null): void {
  os.userInfo = (() => {
    if (username === null) throw new Error('uv_os_get_passwd returned ENOENT')
    return { uid: -1, gid: -1, username, homedir: os.homedir(), shell: null }
  }) as typeof userInfo
  syncBuiltinESMExports()
  onTestFinished(() => {
    os.userInfo = userInfo
    syncBuiltinESMExports()
  })
}
