// The program is built once for all tests that start it.

import { buildIfStale } from '../tools/prepare.mjs'

export const setup = buildIfStale
