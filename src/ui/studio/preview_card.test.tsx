/*
 * Checks in a browser that drags and keys on the preview reach the core as the right framing or
 * webcam place. `openStudio` draws the views on a fake core that keeps the framing it is sent and
 * reports it back in its status, which closes the circle of change, answer and new status. The
 * tests find elements by `data-key` and compare both what is drawn and what the fake was asked,
 * polling where an answer may still be on its way.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { homeProps } from '../../../tests/home'
import { connectQuietCore } from '../../../tests/quiet_core'
import { draw, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { HomeScreenState } from '../home/home_screen_state'
import { FramingControls } from './framing_controls'
import { PreviewCard } from './preview_card'
import { StudioState } from './studio_state'

const place = make(core.PlaceView, { x: 0.8, y: 0.8, size: 0.25, shape: 'rect', visible: true })
/** Where the core puts a webcam that was dropped. */
const corner = make(core.PlaceView, { ...place, x: 0.15, y: 0.15, corner: 'top-left' })
const camera = make(core.CameraView, { cameraId: 'front', name: 'Front' })

/** A core that shows a source as wide as the preview, whole at first. */
const openStudio = async () => {
  let framing: core.FramingView = { fit: 'fit', x: 0, y: 0, w: 1, h: 1 }
  const { fake } = connectQuietCore({
    studioLoad: make(core.StudioView, { place, cameraId: 'front' }),
    studioCameras: [camera],
    studioPreview: 1,
    studioClosePreview: undefined,
    // A function, so that each status is built from the framing at that moment. With a fixed
    // answer, a crop would vanish as soon as its change was accepted.
    studioStatus: () =>
      make(core.StudioStatusView, {
        canFrame: true,
        canCompose: true,
        sourceId: 'test:1',
        sourceWidth: 1920,
        framing,
        cropX: framing.x,
        cropY: framing.y,
        cropWidth: framing.w,
        cropHeight: framing.h,
        previewCropWidth: 1,
        previewCropHeight: 1,
      }),
    studioSetFraming: (change) => {
      framing = change.framing
      return framing
    },
    studioSetPlace: ({ place, snapsToCorner }) => (snapsToCorner ? corner : place),
  })
  const state = new StudioState(new HomeScreenState(homeProps), () => {})
  state.start()
  draw(
    <div style={{ width: 800 }}>
      <PreviewCard state={state} />
      <FramingControls state={state} />
    </div>,
  )
  // `start` isn't awaited, so this waits until the webcam and the crop edges are drawn and can be
  // dragged.
  await expect.element(key('studio-webcam-frame')).toBeVisible()
  await expect.element(key('studio-crop-left')).toBeVisible()
  return fake
}

const last = (asked: readonly unknown[]) => asked[asked.length - 1]

test('the shared picture is cropped and moved by mouse and by keyboard', async () => {
  const fake = await openStudio()
  const framings = () => fake.asked('studioSetFraming')
  const middle = key('studio-webcam-frame')
  await userEvent.dragAndDrop(key('studio-crop-pan'), middle, { sourcePosition: { x: 200, y: 200 } })
  expect(framings(), 'all of it is seen: there is nothing to move').toEqual([])

  await userEvent.dragAndDrop(key('studio-crop-left'), key('studio-crop-pan'), { targetPosition: { x: 200, y: 200 } })
  await expect.element(key('studio-crop-left')).toHaveAttribute('aria-valuenow', '25')
  // The drag has left the focus on the left edge. That edge has no action for ArrowUp, so just
  // ArrowRight counts and moves it by 0.01.
  await userEvent.keyboard('{ArrowRight}{ArrowUp}')
  await expect.element(key('studio-crop-left')).toHaveAttribute('aria-valuenow', '26')

  key('studio-crop-pan').element().focus()
  await userEvent.keyboard('+{ArrowUp}')
  // With the left edge at 0.26, the width is 0.74. Zooming from 1 to 1.25 divides both sizes by
  // 1.25, giving about 0.59 and 0.8. Centred, the top would be at 0.1, and ArrowUp takes 0.02 off
  // that.
  const framing = { fit: 'fit', w: expect.closeTo(0.59, 1), h: 0.8, y: expect.closeTo(0.08) }
  await expect.poll(() => last(framings())).toMatchObject({ framing })
  await key('studio-crop-reset').click()
  await expect.poll(() => last(framings())).toEqual({ framing: { fit: 'fit', x: 0, y: 0, w: 1, h: 1 } })
})

test('the webcam is dragged to where the core puts it, and moved with keys', async () => {
  const fake = await openStudio()
  const box = key('studio-webcam-frame')
  await box.click()
  expect(fake.asked('studioSetPlace')).toEqual([])
  await userEvent.dragAndDrop(box, key('studio-crop-pan'), { targetPosition: { x: 130, y: 90 } })
  const left = () => Number.parseFloat(box.element().style.left)
  // The fake answers the drop with `corner`, whose centre is at 0.15. With a size of 0.25, the
  // left side is at 0.15 - 0.125 = 0.025, which is 2.5%.
  await expect.poll(left).toBeCloseTo(2.5)
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  // Two steps of 0.02 bring the centre from 0.15 to 0.19, and so the left side to 6.5%. Keys don't
  // ask for snapping, so the fake returns the place just as it was sent.
  await expect
    .poll(() => last(fake.asked('studioSetPlace')))
    .toMatchObject({
      place: { x: expect.closeTo(0.19), corner: '' },
      snapsToCorner: false,
    })
  expect(left()).toBeCloseTo(6.5)
})
