import { afterEach, expect, test, vi } from 'vitest'
import { previewBridge } from './preview-bridge.ts'

const channel = 'vesk-preview-bridge'
const editor = 'http://localhost'

function frame() {
  const parent = { postMessage: vi.fn() }
  vi.stubGlobal('parent', parent)
  Object.defineProperty(document, 'referrer', { value: `${editor}/edit`, configurable: true })
  const navigate = vi.fn()
  const stop = previewBridge({ navigate, getRoutePaths: () => ['/', '/party'] })
  const say = (message: object, { source = parent, origin = editor }: { source?: object; origin?: string } = {}) => {
    const event = new MessageEvent('message', { data: { channel, version: 1, ...message }, origin })
    Object.defineProperty(event, 'source', { value: source })
    window.dispatchEvent(event)
  }
  const sent = () => parent.postMessage.mock.calls.map(([message]: { type: string }[]) => message)
  return { navigate, say, sent, stop }
}

afterEach(() => vi.unstubAllGlobals())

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
  stop()
  window.history.pushState({}, '', '/maps')
  expect(sent().at(-1)).toMatchObject({ path: '/party' })
})

test('it follows safe paths of the editor, and nobody else', () => {
  const { navigate, say, stop } = frame()
  say({ type: 'navigate', path: '/party?section=funds' })
  say({ type: 'navigate', path: '//evil.example' })
  say({ type: 'navigate', path: '/\\evil.example' })
  say({ type: 'navigate', path: '/maps', version: 2 })
  say({ type: 'navigate', path: '/maps' }, { source: {} })
  say({ type: 'navigate', path: '/maps' }, { origin: 'https://evil.example' })
  expect(navigate.mock.calls).toEqual([['/party?section=funds']])
  stop()
})
