import { afterEach, expect, test, vi } from 'vitest'
import { previewBridge } from './preview-bridge.ts'

const channel = 'vesk-preview-bridge'
const editor = 'http://localhost'

function frame() {
  const parent = { postMessage: vi.fn() }
  // A parent other than `window` itself is what makes the page count as framed.
  vi.stubGlobal('parent', parent)
  Object.defineProperty(document, 'referrer', { value: `${editor}/edit`, configurable: true })
  const navigate = vi.fn()
  const stop = previewBridge({ navigate, getRoutePaths: () => ['/', '/party'] })
  // `message` is spread last, so a test can override the version; source and origin default to the
  // accepted editor.
  const say = (message: object, { source = parent, origin = editor }: { source?: object; origin?: string } = {}) => {
    const event = new MessageEvent('message', { data: { channel, version: 1, ...message }, origin })
    // The event's constructor takes no plain object as its source, so it is defined afterwards.
    Object.defineProperty(event, 'source', { value: source })
    window.dispatchEvent(event)
  }
  const sent = () => parent.postMessage.mock.calls.map(([message]: { type: string }[]) => message)
  return { navigate, say, sent, stop }
}

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('the editor learns the page, but never what its address carries', () => {
  window.history.replaceState({}, '', '/share?join=SECRET#secret')
  const { sent, stop } = frame()
  expect(sent()).toMatchObject([
    { type: 'location', path: '/share', search: '', hash: '' },
    { type: 'routes', paths: ['/', '/party'] },
    { type: 'ready' },
  ])
  window.history.pushState({}, '', '/party?section=funds')
  expect(sent().at(-1)).toMatchObject({ type: 'location', path: '/party', search: '' })
  expect(JSON.stringify(sent())).not.toMatch(/secret/i)
  // After stopping, the push to `/maps` goes untold, and `/party` remains the last path sent.
  stop()
  window.history.pushState({}, '', '/maps')
  expect(sent().at(-1)).toMatchObject({ path: '/party' })
})

test('going back never leaves the frame, whatever the page around it has visited', () => {
  // A state without the mark, so that `frame` marks this entry as the first one. Going back is
  // then refused here, and allowed once `/party` has been pushed on top.
  window.history.replaceState(null, '', '/')
  vi.spyOn(window.history, 'length', 'get').mockReturnValue(5)
  const back = vi.spyOn(window.history, 'back').mockReturnValue()
  const { say, stop } = frame()
  say({ type: 'history', delta: -1 })
  expect(back).not.toHaveBeenCalled()
  window.history.pushState({}, '', '/party')
  say({ type: 'history', delta: -1 })
  expect(back).toHaveBeenCalledTimes(1)
  stop()
})

test('it follows safe paths of the editor, and nobody else', () => {
  const { navigate, say, stop } = frame()
  say({ type: 'navigate', path: '/party?section=funds' })
  say({ type: 'navigate', path: '//evil.example' })
  // Browsers read a backslash in such an address as a slash, which would make this
  // `//evil.example`, another host.
  say({ type: 'navigate', path: '/\\evil.example' })
  say({ type: 'navigate', path: '/maps', version: 2 })
  say({ type: 'navigate', path: '/maps' }, { source: {} })
  say({ type: 'navigate', path: '/maps' }, { origin: 'https://evil.example' })
  expect(navigate.mock.calls).toEqual([['/party?section=funds']])
  stop()
})
