/*
 * Draws the whole studio page in a browser against a fake core, and works it by mouse and keyboard
 * as a person would. The helper showStudio supplies an answer for the calls the page makes, and a
 * test overrides those it cares about. Answers that are functions read variables of the test, so a
 * change to such a variable reaches the screen at the next status reading or reload. Results are
 * checked in the page itself or in the list of requests that the fake core has recorded. Most
 * checks poll, since the page reacts asynchronously.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { homeProps } from '../../../tests/home'
import { connectQuietCore } from '../../../tests/quiet_core'
import { draw, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import type { Answers } from '../../core_bridge/fake_core'
import { make } from '../../core_bridge/wire'
import { HomeScreenState } from '../home/home_screen_state'
import { StudioPage } from './studio_page'

/**
 * The test of going live expects exactly these fields plus the source id in the request, because
 * the state spreads the whole choice into it.
 */
const choice = { fps: 30, height: 1080, encoder: '', audio: 'desktop' } as const
/**
 * The only camera that the core lists, so a saved cameraId other than "desk" stands for a webcam
 * that isn't there.
 */
const camera = { cameraId: 'desk', name: 'Desk camera', modes: [{ width: 1280, height: 720, fps: 30, label: '' }] }
/**
 * Uses the name as the id too, so that tests can find a setup on the screen by name and recognize
 * it in requests by id.
 */
const setup = (name: string) => make(core.SetupView, { setupId: name, name })
const place = make(core.PlaceView, { size: 0.25, visible: true })

/**
 * What differs from a quiet studio with nothing chosen. Entries in answers come last and replace
 * the defaults of the same name, including the status that sourceId would otherwise go into.
 */
interface Shown {
  readonly studio?: Partial<core.StudioView>
  readonly sourceId?: string
  readonly stream?: Partial<core.StreamStatusView>
  readonly answers?: Answers
}

const showStudio = ({ studio = {}, sourceId = '', stream, answers }: Shown = {}) => {
  // Handed back to the test, which may change sourceId later. The status answer copies this object
  // at each call, so the next reading reports the new source.
  const shown = { sourceId }
  const { fake } = connectQuietCore({
    studioLoad: make(core.StudioView, { place, ...studio }),
    studioCameras: [camera],
    studioPreview: 1,
    studioClosePreview: undefined,
    studioStatus: () => make(core.StudioStatusView, { canCompose: true, canFrame: true, ...shown }),
    streamChoice: choice,
    streamStatus: make(core.StreamStatusView, {}),
    cameraState: make(core.CallCameraView, {}),
    streamSoundSupported: true,
    streamRestoreLimited: true,
    streamMixer: [],
    voiceSystemKey: make(core.VoiceSystemKeyView, {}),
    ...answers,
  })
  const home = new HomeScreenState(homeProps)
  // Set before the page is drawn, so that the first rendering already sees the stream.
  if (stream) home.share.status = make(core.StreamStatusView, stream)
  const close = vi.fn()
  // With ownWindow the page itself listens for Escape, which the test of that key relies on.
  draw(<StudioPage home={home} close={close} ownWindow />)
  return { fake, close, shown }
}

/** A core whose source has the same proportions as the preview, with nothing cut off at first. */
const framingCore = (): Answers => {
  // Starts with the whole picture, from 0 to 1 in both directions. The fake core accepts each
  // framing unchanged and reports it as the crop in the next status, so a drag or key press builds
  // on the one before.
  let framing: core.FramingView = { fit: 'fit', x: 0, y: 0, w: 1, h: 1 }
  return {
    studioStatus: () =>
      make(core.StudioStatusView, {
        canCompose: true,
        canFrame: true,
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
  }
}

/**
 * Stands for a core that rejects a request. The state's run catches the error, and its message is
 * what the test looks for on the screen.
 */
const refuse = () => {
  throw new Error('That setup was deleted.')
}

test('a new studio says what to do first, and one click goes live', async () => {
  const { fake } = showStudio({ answers: { streamGoLive: undefined } })
  await expect.element(page.getByText('Not live yet. Arrange the picture, then go live.')).toBeVisible()
  await expect.element(key('studio').getByText('Choose a screen or window to share.').first()).toBeVisible()
  await key('studio-go-live').click()
  // Polls because the request is sent only after the stream choice has been fetched. The source is
  // empty, as nothing was chosen, and that doesn't prevent going live.
  await expect.poll(() => fake.asked('streamGoLive')).toEqual([{ sourceId: '', ...choice }])
  // Holds only because the button is marked with aria-disabled while starting. A truly disabled
  // button would lose the focus.
  await expect.element(key('studio-go-live')).toHaveFocus()
})

test('a webcam that was pulled out has no controls', async () => {
  showStudio({ studio: { cameraId: 'pulled out' } })
  await expect.element(key('studio-camera')).toHaveTextContent('No webcam')
  await expect.element(key('studio-webcam-size')).not.toBeInTheDocument()
})

test('a webcam that has stopped can be chosen again', async () => {
  const cameraProblem = 'The camera stopped. Choose it again or another one.'
  const { fake } = showStudio({
    studio: { cameraId: 'desk', cameraWidth: 640, cameraHeight: 480 },
    answers: { studioStatus: make(core.StudioStatusView, { cameraProblem }), studioSetCamera: undefined },
  })
  await expect.element(page.getByText(cameraProblem)).toBeVisible()
  await key('studio-camera').getByRole('combobox').click()
  await page.getByRole('option', { name: 'Desk camera' }).click()
  // Choosing the same camera must still send a request, since that is what restarts it. The size
  // is the saved 640 by 480, not the 1280 by 720 of the camera's listed mode.
  await expect.poll(() => fake.asked('studioSetCamera')).toEqual([{ cameraId: 'desk', width: 640, height: 480 }])
})

test('the studio shows what a hotkey has changed', async () => {
  let visible = true
  // A function, so that each load reads the present value of visible.
  const studioLoad = () => make(core.StudioView, { cameraId: 'desk', place: { ...place, visible } })
  const { fake } = showStudio({ answers: { studioLoad } })
  const shown = expect.element(key('studio-webcam-visible').getByRole('switch'))
  await shown.toBeChecked()
  visible = false
  // The event is what makes the page load the settings again. The timer reads only the status,
  // which doesn't tell whether the webcam is visible.
  fake.post('eventStream', 'studio')
  await shown.not.toBeChecked()
})

test('without a call, the sound of the next stream can be chosen', async () => {
  let chosen: core.StreamChoiceView = choice
  showStudio({
    answers: {
      streamChoice: () => chosen,
      streamSetAudio: (change) => {
        // Keeps the change, so that the reload after the click returns "off" and the chip becomes
        // the pressed one. With a fixed answer the old sound would stay chosen.
        chosen = { ...chosen, ...change }
      },
    },
  })
  await expect.element(key('studio-sound-desktop')).toHaveAttribute('aria-pressed', 'true')
  await key('studio-sound-off').click()
  await expect.element(key('studio-sound-off')).toHaveAttribute('aria-pressed', 'true')
})

// One setup exists, so counting on would suggest "Setup 2". That name is taken, hence the expected
// "Setup 3", which is saved without any typing.
test('a new setup gets a name that isn’t in use', async () => {
  const { fake } = showStudio({ studio: { setups: [setup('Setup 2')] }, answers: { studioSaveSetup: 'new' } })
  await key('studio-save-setup').click()
  await key('name-save').click()
  await expect.poll(() => fake.asked('studioSaveSetup')).toEqual([{ name: 'Setup 3' }])
})

// Positions count from 0: Game is 0, Work 1, Talk 2. Moving Talk up and moving Game down therefore
// both ask for position 1. The fake core doesn't reorder anything, so the second move starts from
// the original order as well.
test('setups move by one position, and a refused change shows the reason', async () => {
  // A rename answered with false means that the name is taken, which is a different path from the
  // error thrown on deleting.
  const { fake } = showStudio({
    studio: { setups: ['Game', 'Work', 'Talk'].map(setup), currentSetupId: 'Work' },
    answers: { studioMoveSetup: undefined, studioDeleteSetup: refuse, studioRenameSetup: false },
  })
  const choose = async (name: string, entry: string) => {
    await key(`studio-setup-menu-${name}`).click()
    await key(entry).click()
  }
  await expect.element(key('studio-setup-Work')).toHaveAttribute('aria-current', 'true')
  await choose('Talk', 'up')
  await choose('Game', 'down')
  await expect
    .poll(() => fake.asked('studioMoveSetup'))
    .toEqual([
      { setupId: 'Talk', position: 1 },
      { setupId: 'Game', position: 1 },
    ])
  await key('studio-setup-menu-Game').click()
  // Game is the first setup, so its menu has no entry for moving up. The menu stays open for the
  // click on delete.
  await expect.element(key('up')).not.toBeInTheDocument()
  await key('delete').click()
  await expect.element(page.getByText('That setup was deleted.')).toBeVisible()
  await choose('Game', 'rename')
  await key('name').getByRole('textbox').fill('Work')
  await key('name-save').click()
  await expect.element(page.getByText('Another setup has that name.')).toBeVisible()
})

test('Escape closes the innermost list or dialog, and the studio last', async () => {
  const { close } = showStudio({ answers: { streamSources: [] } })
  // Looks at the page anew at each call, so it can be polled until a list or dialog has opened or
  // closed.
  const isOpen = (role: 'listbox' | 'dialog') => page.getByRole(role).elements().length > 0
  await key('studio-camera').getByRole('combobox').click()
  await expect.poll(() => isOpen('listbox')).toBe(true)
  await userEvent.keyboard('{Escape}')
  // Waits until the list is gone before going on, so that the next Escape can't still be taken by
  // it.
  await expect.poll(() => isOpen('listbox')).toBe(false)
  await key('studio-switch').click()
  await expect.poll(() => isOpen('dialog')).toBe(true)
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => isOpen('dialog')).toBe(false)
  // Two Escapes have been pressed by now, and each must have been used up by the list or the
  // dialog without reaching the page's own listener.
  expect(close).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  expect(close).toHaveBeenCalledOnce()
})

test('only one hotkey can be set at a time, and cancelling changes nothing', async () => {
  // Replaced by the resolver of the pending capture once the page asks for a key. Until then a
  // call does nothing.
  let press = (_key: core.VoiceKeyView | undefined) => {}
  const { fake } = showStudio({
    studio: { hotkeys: ['live', 'setup2'].map((action) => ({ action, key: 'F9', label: 'F9' })) },
    answers: {
      // The promise stays open until the test calls press, which keeps the page waiting for a key
      // while the other buttons are checked.
      voiceCaptureKey: () => new Promise((resolve) => (press = resolve)),
      studioSetHotkey: undefined,
    },
  })
  const live = key('studio-hotkey-live')
  await live.click()
  await expect.element(live).toHaveTextContent('Press a key…')
  await expect.element(key('studio-hotkey-setup2')).toHaveAttribute('aria-disabled', 'true')
  // Resolving without a key is how the core reports a cancelled capture. The old label comes back
  // and the focus stays on the button.
  press(undefined)
  await expect.element(live).toHaveTextContent('F9')
  await expect.element(live).toHaveFocus()
  await page.getByRole('button', { name: 'Remove the key for Setup 2' }).click()
  // The list holds every request so far, so a single entry also proves that cancelling sent none.
  // Removing a key is sent as an empty key and label.
  await expect.poll(() => fake.asked('studioSetHotkey')).toEqual([{ action: 'setup2', key: '', label: '' }])
})

test.each([
  ['screen:1', false],
  ['window:1', true],
  ['test:2', true],
  ['', false],
])('with the source %j, the sound of one program can be chosen: %s', async (sourceId, can) => {
  showStudio({ sourceId })
  const chip = expect.element(key('studio-sound-app'))
  // The chip is marked with aria-disabled when the source has no program behind it, so a screen
  // and an empty source expect "true", a window and the test window don't.
  await (can ? chip.not : chip).toHaveAttribute('aria-disabled', 'true')
})

test('the stream’s sound can be that of a single program', async () => {
  // The list of programs is shown only while the sound is "app", which here comes from the status
  // of the running stream.
  const { fake } = showStudio({
    sourceId: 'window:1',
    stream: { live: true, audio: 'app' },
    answers: {
      streamPrograms: [{ programId: 7, name: 'Space game' }],
      streamSoundProgram: 0,
      streamSetProgram: undefined,
    },
  })
  await key('sound-program').getByRole('combobox').click()
  await page.getByRole('option', { name: 'Space game' }).click()
  await expect.element(key('sound-program')).toHaveTextContent('Space game')
  expect(fake.asked('streamSetProgram')).toEqual([{ programId: 7, name: 'Space game' }])
})

test('the source is chosen again after the picker was closed without a choice', async () => {
  const source = (kind: 'screen' | 'window') => make(core.StreamSourceView, { sourceId: `${kind}:1`, kind })
  let picked = ''
  const { shown } = showStudio({
    sourceId: 'screen:1',
    answers: {
      streamSources: [source('window'), source('screen')],
      streamThumbnail: undefined,
      // An empty picked means that the person closed the picker: the call succeeds but the source
      // stays the same.
      streamChangeSource: () => {
        shown.sourceId = picked || shown.sourceId
      },
    },
  })
  await key('studio-switch').click()
  // The dialog opens on the tab of the current source, so the screen is visible although a window
  // comes first in the list.
  await expect.element(key('switch-source-screen:1')).toHaveAttribute('aria-pressed', 'true')
  await key('switch-tab-windows').click()
  await key('switch-source-window:1').click()
  // Waits until the first attempt is over. The dialog must still be open then, as the second click
  // needs its tile.
  await expect.poll(() => document.querySelector('[aria-busy="true"]')).toBeNull()
  picked = 'window:1'
  await key('switch-source-window:1').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await expect.element(page.getByText('Shared: a window')).toBeVisible()
})

test('the shared picture is cropped and moved by mouse and by keyboard', async () => {
  const { fake } = showStudio({ answers: framingCore() })
  const picture = key('studio-crop-pan')
  const left = key('studio-crop-left')
  const last = () => fake.asked('studioSetFraming').at(-1)
  const leftAt = () => Number(left.element().getAttribute('aria-valuenow'))
  await expect.element(left).toBeVisible()
  // Drops the picture on a button outside it, so the mouse really moves. With the full picture
  // shown there is no room to move, and no request may follow.
  await userEvent.dragAndDrop(picture, key('studio-go-live'), { sourcePosition: { x: 200, y: 200 } })
  expect(last(), 'nothing is cut off, so there is nothing to move').toBeUndefined()

  await userEvent.dragAndDrop(left, picture, { targetPosition: { x: 200, y: 200 } })
  await expect.poll(last).toBeDefined()
  const dragged = leftAt()
  expect(dragged).toBeGreaterThan(10)
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowUp}')
  // Each ArrowRight adds 1 to the value of the left edge, and ArrowUp has no effect on it, so the
  // sum is 2.
  await expect.poll(leftAt).toBe(dragged + 2)

  picture.element().focus()
  await userEvent.keyboard('+{ArrowUp}')
  // Zooming in keeps the middle: a height of 0.8 leaves (1 - 0.8) / 2 = 0.1 above, and the arrow
  // key takes off 0.02, which gives 0.08. The x and w are left out because they depend on where
  // the drag ended.
  await expect.poll(last).toMatchObject({ framing: { fit: 'fit', h: 0.8, y: expect.closeTo(0.08) } })
  await key('studio-crop-reset').click()
  await expect.poll(last).toEqual({ framing: { fit: 'fit', x: 0, y: 0, w: 1, h: 1 } })
})

test('a dragged webcam goes into the corner that the core chooses, and arrow keys move it', async () => {
  const corner = make(core.PlaceView, { ...place, x: 0.15, y: 0.15, corner: 'top-left' })
  const { fake } = showStudio({
    studio: { cameraId: 'desk', place: { ...place, x: 0.8, y: 0.8 } },
    answers: { ...framingCore(), studioSetPlace: ({ place, snapsToCorner }) => (snapsToCorner ? corner : place) },
  })
  const webcam = key('studio-webcam-frame')
  const left = () => Number.parseFloat(webcam.element().style.left)
  await webcam.click()
  // A click without movement must not count as a drag.
  expect(fake.asked('studioSetPlace')).toEqual([])
  await userEvent.dragAndDrop(webcam, key('studio-crop-pan'), { targetPosition: { x: 130, y: 90 } })
  // The place is the middle of the webcam: 0.15 less half of the size 0.25 is 0.025, or 2.5
  // percent from the left.
  await expect.poll(left).toBeCloseTo(2.5)
  await expect.element(key('studio-corner-top-left')).toHaveAttribute('aria-pressed', 'true')
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  // Each key press moves by 2 percent, so two of them lead from 2.5 to 6.5.
  await expect.poll(left).toBeCloseTo(6.5)
})
