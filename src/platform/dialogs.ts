import { joinNames } from '#model/base/text.ts'
import { createListeners } from './listeners.ts'

interface Asked {
  title: string
  body?: string
  confirmLabel?: string
  cancelLabel?: string
}

/** Something goes for good. Whoever asks says how it is saved as a file first; null: nobody could want it back. */
interface Loss {
  tone: 'danger'
  copy: SaveCopy | null
}

/** Gives false when the user kept no file after all, and throws with a sentence when there is none. */
export type SaveCopy = () => Promise<unknown>

export type ConfirmOptions = Asked & (Loss | { tone?: 'default' | 'discard' })

export type PromptOptions = ConfirmOptions & {
  /** Names the field. */
  label: string
  defaultValue?: string
  /** A password: nobody reads it over a shoulder. */
  isSecret?: boolean
  /** Gives what is wrong with a text, or nothing. */
  validate?: (text: string) => string | undefined
}

interface RequestBase {
  id: number
  /** Where the dialog has to stand to be reachable: in the modal frame or full screen that is open, if any. */
  container: Element | null
  /** What had the focus, and gets it back. */
  opener: HTMLElement | null
}

type Question = { kind: 'confirm'; options: ConfirmOptions } | { kind: 'prompt'; options: PromptOptions }

export type DialogRequest = RequestBase & Question

const { subscribe, notify } = createListeners()
let open: { request: DialogRequest; answer: (value: unknown) => void } | undefined
let hosts = 0
let lastId = 0

export const subscribeDialog = subscribe

export function getDialog(): DialogRequest | null {
  return open?.request ?? null
}

/** A host draws the questions. It loads after the first screen: what is asked before waits for it for a moment. */
export function registerDialogHost(): () => void {
  hosts += 1
  return () => {
    hosts -= 1
  }
}

/** Asks a yes or no question. Only one is open at a time: a second one meanwhile is answered with no. */
export async function askConfirm(options: ConfirmOptions): Promise<boolean> {
  if (typeof window === 'undefined') return false
  return (await ask({ kind: 'confirm', options })) === true
}

/** Asks for a line of text; null when the user gives none. */
export async function askPrompt(options: PromptOptions): Promise<string | null> {
  if (typeof window === 'undefined') return null
  const value = await ask({ kind: 'prompt', options })
  return typeof value === 'string' ? value : null
}

let agreed = false

/** Whether what goes on now was agreed to already, whatever it takes away. */
export const isDiscardAgreed = () => agreed

/** Does what was agreed to: whatever it starts needs no second question. */
export function runAgreed(action: () => void): void {
  agreed = true
  try {
    action()
  } finally {
    agreed = false
  }
}

export async function confirmDiscard(subjects: readonly string[]): Promise<boolean> {
  if (agreed) return true
  return askConfirm({
    title: 'Discard unsaved changes?',
    body: `Discard unsaved ${joinNames([...new Set(subjects)])} changes and leave this view?`,
    tone: 'discard',
  })
}

/** A whole screen that had the focus would slide up to its very beginning, below the bar. */
export const returnFocus = (opener: HTMLElement) => opener.focus({ preventScroll: opener.tabIndex < 0 })

/** As long as what was asked about may take to close, in milliseconds. */
const closing = 1000
let discardedAt = -Infinity

/** The user has just agreed to lose what isn't saved: whatever form closes now is what they meant. */
export const isDiscarding = () => performance.now() - discardedAt < closing

export function settleDialog(id: number, value: unknown): void {
  if (open?.request.id !== id) return
  if (value === true && open.request.options.tone === 'discard') discardedAt = performance.now()
  const { request, answer } = open
  open = undefined
  notify()
  const { opener } = request
  setTimeout(() => {
    if (!open && opener?.isConnected && !opener.matches(':disabled')) returnFocus(opener)
  })
  answer(value)
}

function ask(question: Question): Promise<unknown> {
  if (open) return Promise.resolve(null)
  return new Promise((answer) => {
    lastId += 1
    const id = lastId
    open = { request: { ...question, id, container: dialogContainer(), opener: focusedElement() }, answer }
    notify()
    if (hosts === 0) setTimeout(() => askPlainly(id, question), 3000)
  })
}

/** Where no host came, such as without a connection, the browser's own box asks. */
function askPlainly(id: number, { kind, options }: Question): void {
  if (hosts > 0 || open?.request.id !== id) return
  const text = plainText(options)
  settleDialog(id, kind === 'confirm' ? window.confirm?.(text) : window.prompt?.(text, options.defaultValue ?? ''))
}

function plainText({ title, body }: ConfirmOptions): string {
  return body ? `${title}\n\n${body}` : title
}

function dialogContainer(): Element | null {
  const frames = Array.from(document.querySelectorAll('dialog[open]'))
  return frames.findLast(isModal) ?? document.fullscreenElement ?? null
}

function isModal(frame: Element): boolean {
  try {
    return frame.matches(':modal')
  } catch {
    return false
  }
}

/** What has the focus, or in a menu, which is gone by the time the focus goes back, what opened the menu. */
export function focusedElement(): HTMLElement | null {
  const focused = document.activeElement
  const opener = focused?.closest('[role=menu]')?.getAttribute('aria-labelledby')
  const element = opener ? document.getElementById(opener) : focused
  return element instanceof HTMLElement && element !== document.body ? element : null
}
