// Node's canvas with the fonts of the test run, in whose place every import of it gets this module: what the machine has installed would
// change how wide a text is, and a plain server has no font at all.

import { createRequire } from 'node:module'
import { delimiter } from 'node:path'
import type * as Canvas from '@napi-rs/canvas'

const canvas = createRequire(import.meta.url)('@napi-rs/canvas') as typeof Canvas
for (const folder of process.env.DOVETRAIL_FONTS!.split(delimiter)) canvas.GlobalFonts.loadFontsFromDir(folder)

export const { createCanvas, loadImage, ImageData, Path2D, GlobalFonts } = canvas
