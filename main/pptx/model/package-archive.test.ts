import { expect, test } from 'vitest'
import { pptxBytes, shapeXml } from '../../../test/fakes/pptx'
import { ZipArchive } from '../../files/zip'
import { PackageArchive } from '.'

test('parts that a script has written are read like others, and stay in the file as they are', async () => {
  const usual = await pptxBytes({ slides: [shapeXml({ text: '<a:p><a:r><a:t>the ns0:sld</a:t></a:r></a:p>' })] })
  const renamed = new ZipArchive()
  for (const { path } of ZipArchive.open(usual).entries()) {
    const text = new TextDecoder().decode(await ZipArchive.open(usual).bytes(path))
    const isList = /<(?:Types|Relationships)/.test(text)
    const written = isList
      ? text.replaceAll(/<(\/?)(?=\w)/g, '<$1ns0:').replace('xmlns=', 'xmlns:ns0=')
      : text.replaceAll(/([</ ]|xmlns:)p(?=[:=])/g, '$1ns0').replaceAll(/([</ ]|xmlns:)r(?=[:=])/g, '$1ns1')
    renamed.set(path, written)
  }
  const bytes = await renamed.write()
  const [opened, expected] = [await PackageArchive.open(bytes), await PackageArchive.open(usual)]
  const slide = 'ppt/slides/slide1.xml'
  expect(opened.readText(slide)).toBe(expected.readText(slide))
  expect(opened.readPresentation()).toEqual(expected.readPresentation())
  const saved = ZipArchive.open(await opened.write())
  for (const { path } of renamed.entries()) expect(await saved.bytes(path)).toEqual(await ZipArchive.open(bytes).bytes(path))
})

test('names of parts mean the same in any letter case', async () => {
  const zip = ZipArchive.open(await pptxBytes({ slides: ['', ''] }))
  const shouted = new ZipArchive()
  for (const { path } of zip.entries()) shouted.set(path.startsWith('ppt/') ? path.toUpperCase() : path, (await zip.bytes(path))!)
  const archive = await PackageArchive.open(await shouted.write())
  expect(archive.readPresentation().slidePaths.map(path => archive.has(path))).toEqual([true, true])
})
