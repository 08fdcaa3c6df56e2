import { parseUrl } from '#contract/parse-url.ts'
import { pickBridgeParentOrigin } from './bridge-parent.ts'

const channel = 'vesk-preview-bridge'
const version = 1
/** In a history entry's state: whether the frame began with it. Going back from there would leave the application. */
const rootMarker = '__veskPreviewBridgeRoot'

const { VITE_HOST_DOMAIN = '', VITE_HOST_SANDBOX_DOMAIN = '', VITE_HOST_LABEL = 'edit' } = import.meta.env
const platform = {
  domain: String(VITE_HOST_DOMAIN),
  sandboxDomain: String(VITE_HOST_SANDBOX_DOMAIN),
  hostLabel: String(VITE_HOST_LABEL),
}

function bridgeParentOrigin(): string | undefined {
  if (typeof window === 'undefined') return undefined
  const isTop = window.parent === window
  const { hostname, ancestorOrigins } = window.location
  return pickBridgeParentOrigin(
    { isTop, referrer: document.referrer, ancestorOrigin: ancestorOrigins?.[0], hostname },
    platform,
  )
}

function isSafeBridgePath(path: string): boolean {
  const placeholder = 'https://coinreckoner.invalid'
  return /^\/(?!\/)/.test(path) && !path.includes('\\') && parseUrl(path, placeholder)?.origin === placeholder
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}

function isRootEntry(state: unknown): boolean {
  return isRecord(state) && state[rootMarker] === true
}

/** Whether the frame has an earlier entry. Where that isn't known, going back might move the page around it. */
function isWithinFrame(state: unknown): boolean {
  return isRecord(state) && state[rootMarker] === false
}

interface BridgeOptions {
  navigate: (path: string) => void
  getRoutePaths: () => string[]
}

/** Lets the hosting platform's editor follow and steer this page, when it frames it. Gives the way to stop. */
export function previewBridge({ navigate, getRoutePaths }: BridgeOptions): () => void {
  const parentOrigin = bridgeParentOrigin()
  if (parentOrigin === undefined) return () => {}
  const { parent, history } = window
  const send = (message: { type: string; [field: string]: unknown }) =>
    parent.postMessage({ channel, version, ...message }, parentOrigin)
  // The path alone: what follows it may be an invitation or a player's file.
  const tellLocation = () => send({ type: 'location', path: window.location.pathname || '/', search: '', hash: '' })
  const announce = () => {
    tellLocation()
    send({ type: 'routes', paths: getRoutePaths() })
    send({ type: 'ready' })
  }

  const restoreHistory = markHistory(history, tellLocation)
  const receive = ({ source, origin, data }: MessageEvent<unknown>) => {
    if (source !== parent || origin !== parentOrigin || !isRecord(data)) return
    if (data.channel !== channel || data.version !== version) return
    const { type, path, delta } = data
    if (type === 'hello') announce()
    if (type === 'navigate' && typeof path === 'string' && isSafeBridgePath(path)) {
      navigate(path)
      queueMicrotask(tellLocation)
    }
    if (type === 'history' && delta === 1) history.forward()
    if (type === 'history' && delta === -1 && isWithinFrame(history.state)) history.back()
    if (type === 'connector-token-ready') window.dispatchEvent(new Event('vesk:connector-token-ready'))
  }
  window.addEventListener('message', receive)
  window.addEventListener('popstate', tellLocation)
  window.addEventListener('hashchange', tellLocation)
  announce()
  return () => {
    window.removeEventListener('message', receive)
    window.removeEventListener('popstate', tellLocation)
    window.removeEventListener('hashchange', tellLocation)
    restoreHistory()
  }
}

/** Marks the entry that the frame began with, and keeps the mark true to it whatever the router writes. */
function markHistory(history: History, onChange: () => void): () => void {
  const pushState = history.pushState.bind(history)
  const replaceState = history.replaceState.bind(history)
  const state: unknown = history.state
  // Its length says nothing: it counts what the page around the frame has visited, too.
  if (!isRecord(state) || !(rootMarker in state))
    history.replaceState({ ...(isRecord(state) && state), [rootMarker]: true }, '')
  history.pushState = (next: unknown, title, url) => {
    pushState(isRecord(next) ? { ...next, [rootMarker]: false } : next, title, url)
    onChange()
  }
  history.replaceState = (next: unknown, title, url) => {
    const marked = isRootEntry(history.state) ? { ...(isRecord(next) && next), [rootMarker]: true } : next
    replaceState(marked, title, url)
    onChange()
  }
  return () => Object.assign(history, { pushState, replaceState })
}
