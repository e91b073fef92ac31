import { expect, test } from 'vitest'
import type { Scene3D } from '../../../pptx/model'
import {
  buildExtrusion,
  connectorBezier,
  connectorPoints,
  flatCameraMirror,
  flattenPath,
  inPlaneRotationDeg,
  isConnectorPreset,
  presetPath,
  presetPolygon,
  textMargins,
} from '.'

const rounded = (points: readonly number[] | undefined): number[] | undefined => points?.map(value => Math.round(value * 100) / 100 + 0)

test('polygons of preset shapes follow their handles', () => {
  for (const [preset, w, h, adjust, points] of [
    ['triangle', 100, 100, { adj: 150_000 }, [100, 0, 100, 100, 0, 100]],
    ['triangle', 100, 100, { adj: -5000 }, [0, 0, 100, 100, 0, 100]],
    // Heads that would be longer than the arrow meet in the middle.
    ['leftRightArrow', 100, 200, { adj2: 100_000 }, [0, 100, 50, 0, 50, 50, 50, 50, 50, 0, 100, 100, 50, 200, 50, 150, 50, 150, 50, 200]],
    ['wedgeRectCallout', 200, 100, undefined, [0, 0, 200, 0, 200, 100, 83.33, 100, 58.33, 112.5, 33.33, 100, 0, 100]],
    ['upArrow', 100, 100, undefined, [25, 100, 25, 50, 0, 50, 50, 0, 100, 50, 75, 50, 75, 100]],
    ['Triangle', 100, 100, undefined, undefined],
    ['triangle', 0, 100, undefined, undefined],
  ] as const) {
    expect(rounded(presetPolygon(preset, w, h, adjust)), preset).toEqual(points)
  }
  expect(presetPolygon('star5', 100, 100, { adj: 60_000 })!).toHaveLength(20)
  for (const star of ['star5', 'star6', 'star7', 'star10']) {
    const points = rounded(presetPolygon(star, 100, 200))!
    expect([Math.min(...points), Math.max(...points.filter((_, at) => at % 2 === 0)), Math.max(...points)], star).toEqual([0, 100, 200])
  }
  expect(rounded(presetPolygon('lightningBolt', 216, 216))!.slice(0, 2)).toEqual([84.72, 0])
})

test('paths of preset shapes are written shortly, and parts that are only filled or outlined stand apart', () => {
  for (const [preset, adjust, paths] of [
    ['pie', undefined, { path: 'M 50 50 L 100 50 C 100 77.61 77.61 100 50 100 C 22.39 100 0 77.61 0 50 C 0 22.39 22.39 0 50 0 Z' }],
    ['arc', undefined, { fillPath: 'M 50 50 L 50 0 C 77.61 0 100 22.39 100 50 Z', strokePath: 'M 50 0 C 77.61 0 100 22.39 100 50' }],
    [
      'wave',
      { adj1: 10_000 },
      { path: 'M 0 10 C 16.67 0 33.33 0 50 10 C 66.67 20 83.33 20 100 10 L 100 90 C 83.33 100 66.67 100 50 90 C 33.33 80 16.67 80 0 90 Z' },
    ],
    ['ellipse', undefined, undefined],
  ] as const) {
    expect(presetPath(preset, 100, 100, adjust), preset).toEqual(paths)
  }
  // The head of this arrow spans a million turns.
  expect(presetPath('circularArrow', 100, 100, { adj2: -21_600_000_000_000 })!.path!.length).toBeLessThan(1000)
  // A handle at 45 degrees is seen at 45 degrees, however wide the box is.
  const [, x, y] = /^M (\S+) (\S+)/.exec(presetPath('chord', 200, 100)!.path!)!.map(Number)
  expect(x! - 100).toBeCloseTo(y! - 50, 1)
  // The lid of a test tube is as flat as that of a tin.
  expect(presetPath('can', 100, 1000)!.strokePath).toContain('M 0 12.5')
})

test('connectors bend where their handles say, and are mirrored with their element', () => {
  for (const [preset, flips, adjust, points] of [
    ['line', [true, false], undefined, [200, 0, 0, 100]],
    ['bentConnector2', [false, true], undefined, [0, 100, 200, 100, 200, 0]],
    ['bentConnector3', [false, false], { adj1: -50_000 }, [0, 0, -100, 0, -100, 100, 200, 100]],
    ['bentConnector3', [false, false], { adj1: 400_000 }, [0, 0, 800, 0, 800, 100, 200, 100]],
    ['bentConnector5', [false, false], undefined, [0, 0, 100, 0, 100, 50, 100, 50, 100, 100, 200, 100]],
  ] as const) {
    expect(rounded(connectorPoints(preset, 200, 100, flips[0], flips[1], adjust)), preset).toEqual(points)
  }
  // From one shape to another that stands straight below it.
  expect(connectorPoints('bentConnector3', 1, 100, false, false, { adj1: 2_400_000 })).toEqual([0, 0, 24, 0, 24, 100, 1, 100])
  expect(rounded(connectorBezier([0, 0, 100, 0, 100, 100, 200, 100]))).toEqual(
    [
      [50, 0, 100, 25, 100, 50],
      [100, 75, 150, 100, 200, 100],
    ].flat(),
  )
  expect(connectorBezier([0, 0, 100, 100])).toEqual([])
  expect(['line', 'straightConnector', 'bentConnector', 'Line', undefined].map(isConnectorPreset)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})

test('a solid shape shows the faces that look at the viewer, lit and from back to front', () => {
  const solid = (scene: Scene3D, ring = [0, 0, 100, 0, 100, 50, 0, 50]) =>
    buildExtrusion({
      rings: [ring],
      w: 100,
      h: 50,
      depthPx: 10,
      zPx: 0,
      scene,
      frontColor: '#808080',
      sideColor: '#808080',
      frontUsesFill: false,
    })
  expect(solid({ cameraPreset: 'legacyObliqueBottomRight' })).toEqual({
    faces: [
      { path: 'M 100 50 L 0 50 L -3.54 53.54 L 96.46 53.54 Z', color: '#5f5f5f' },
      { path: 'M 0 50 L 0 0 L -3.54 3.54 L -3.54 53.54 Z', color: '#4b4b4b' },
      { path: 'M 0 0 L 100 0 L 100 50 L 0 50 Z', color: '#868686' },
    ],
  })
  expect(solid({ cameraPreset: 'orthographicFront' })!.faces).toHaveLength(1)
  expect(solid({ cameraPreset: 'orthographicFront', material: 'legacyWireframe' })!.faces).toHaveLength(6)
  expect(solid({ cameraPreset: 'unheardOf' })).toBeUndefined()
  // The walls of a hole look inwards.
  const ring = flattenPath('M 0 0 L 100 0 L 100 50 L 0 50 Z M 20 10 L 20 40 L 80 40 L 80 10 Z')
  const faces = buildExtrusion({
    rings: ring,
    w: 100,
    h: 50,
    depthPx: 10,
    zPx: 0,
    scene: { cameraPreset: 'isometricTopUp' },
    frontColor: '#808080',
    sideColor: '#808080',
    frontUsesFill: true,
  })!.faces
  expect(faces).toHaveLength(5)
  expect(faces.at(-1)).toMatchObject({ front: true, color: '#808080' })
})

test('a camera that only turns or mirrors leaves a shape flat', () => {
  const rotated = (lat: number, lon: number, rev: number, cameraPreset = 'orthographicFront'): Scene3D => {
    return { cameraPreset, cameraRot: { lat: lat * 60_000, lon: lon * 60_000, rev: rev * 60_000 } }
  }
  expect(inPlaneRotationDeg(rotated(0, 0, 90))).toBe(-90)
  expect(inPlaneRotationDeg({ cameraPreset: 'perspectiveFront' })).toBe(0)
  expect(inPlaneRotationDeg({ cameraPreset: 'perspectiveFront', extrusionEmu: 1 })).toBeUndefined()
  expect(inPlaneRotationDeg(rotated(0, 20, 0))).toBeUndefined()
  expect(flatCameraMirror(rotated(0, 180, 0))).toEqual({ flipH: true, flipV: false, rotationDeg: 0 })
  expect(flatCameraMirror(rotated(90, 0, 0))).toBeUndefined()
  expect(flatCameraMirror(rotated(0, 180, 0, 'obliqueTop'))).toBeUndefined()
})

test('text keeps to what lies inside the outline', () => {
  for (const [preset, w, h, room] of [
    ['ellipse', 100, 200, [14.64, 29.29, 14.64, 29.29]],
    ['roundRect', 100, 100, [4.88, 4.88, 4.88, 4.88]],
    ['downArrow', 100, 100, [25, 0, 25, 25]],
    ['leftArrow', 100, 100, [25, 25, 0, 25]],
    ['triangle', 100, 100, [25, 50, 25, 0]],
    ['rect', 100, 100, undefined],
  ] as const) {
    const margins = textMargins(preset, w, h)
    expect(margins && rounded([margins.l, margins.t, margins.r, margins.b]), preset).toEqual(room)
  }
})
