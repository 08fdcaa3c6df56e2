import { keepValue, readValue } from '#platform/device-values.ts'
import { noteSave } from '#platform/saves.ts'
import { heedServerDate } from '#platform/server-clock.ts'
import { createStore } from '#platform/store.ts'
import type { AnswerAt, AnswerTo, ReadPath, SentPath, SentTo } from '#contract/accounts/account-operations.ts'
import { proxyLimit } from '#contract/call-server.ts'
import { sendWithin } from '#contract/send-in-time.ts'
import { Refusal, refuse } from '#model/base/refusal.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import { findLenders, keepVerifiedAccount, noteProof, verifiedAccountId } from '#storage/device/whose.ts'
import { accountTokenKey, activeAccountKey, keepAccountToken } from './account-markers.ts'
import { notifyCharacterSheetChange } from './character-sheet-change.ts'
import { ensureInstallCheck, installCheckDone } from './install-check.ts'
import { accountServicePorts } from './service-ports.ts'

/** Heard by whatever holds something of the account that was signed in before. */
export const accountChangedEvent = 'coinreckon-account-changed'

/** Heard where one can sign in again. Whoever says there that the session is over prevents the default: an error's text. */
export const sessionEndedEvent = 'coinreckon-session-ended'

/** The token that the server last turned away. It stays on the device until somebody signs in again. */
export const endedToken = createStore<string | null>(null)

/** Whether nobody has signed in since. */
export const isEndedToken = (ended: string | null) => ended !== null && ended === readValue(accountTokenKey)

/** A refusal of the account service, with the status of its answer. */
export class AccountError extends Refusal {
  readonly status: number
  /** The account whose right password was given, though the staff doesn't let it in. */
  readonly restrictedAccount: string | undefined

  constructor(sentence: string, status: number, restrictedAccount?: string) {
    super(sentence)
    this.status = status
    this.restrictedAccount = restrictedAccount
  }
}

/** Whether the page tells of a fault already, by its sign-in card: no form has to. */
export const isTold = (fault: unknown) => fault instanceof AccountError && !fault.message

/** Which maps, dice and tokens this build can show; the server turns away those that are too old. */
const tabletopProtocol = '34'
const sessionCacheTime = 2500

const sendSmall = sendWithin(30_000)
/** The service works on a whole campaign before it answers these. */
const sendWhole = sendWithin(300_000)
const wholeCampaign = new Set(['campaign', 'backup', 'read-backup', 'restore-backup'])

const changesAccount = new Set<string>(['auth/sign-in/email', 'auth/sign-up/email', 'auth/sign-out'])

let cachedSession: { until: number; result: Promise<AnswerAt<'auth/get-session'>> } | undefined

/** Forgets who the server last said is signed in. */
export function clearAccountSessionCache(): void {
  cachedSession = undefined
}

/** Asks the account service. Start-up asks many times at once who is signed in; those questions share one answer. */
export function accountRequest<Path extends ReadPath>(
  operation: Path,
  body?: undefined,
  signal?: AbortSignal,
): Promise<AnswerAt<Path>>
export function accountRequest<Path extends SentPath>(
  operation: Path,
  body: SentTo<Path>,
  signal?: AbortSignal,
): Promise<AnswerTo<Path>>
export function accountRequest(operation: string, body?: unknown, signal?: AbortSignal): Promise<unknown> {
  return ask(operation, body, signal)
}

/** The same with the token of a solved human check: for signing in, signing up and recovering an account. */
export function humanCheckedAccountRequest<Path extends SentPath>(
  operation: Path,
  body: SentTo<Path>,
  humanCheckToken?: string,
): Promise<AnswerTo<Path>> {
  if (operation.startsWith('auth/')) clearAccountSessionCache()
  return send(operation, body, { humanCheckToken })
}

/** The same, but only once the campaign gate has verified an account in this window. */
export function verifiedAccountRequest<Path extends ReadPath>(
  operation: Path,
  body?: undefined,
  signal?: AbortSignal,
): Promise<AnswerAt<Path>>
export function verifiedAccountRequest<Path extends SentPath>(
  operation: Path,
  body: SentTo<Path>,
  signal?: AbortSignal,
): Promise<AnswerTo<Path>>
export async function verifiedAccountRequest(operation: string, body?: unknown, signal?: AbortSignal) {
  if (!verifiedAccountId()) throw new AccountError('Sign in to your account first.', 401)
  return ask(operation, body, signal)
}

/** The same for what may be as large as years of play: its JSON was packed with gzip beside the page. */
export function packedAccountRequest<Path extends SentPath>(operation: Path, body: Blob): Promise<AnswerTo<Path>> {
  return send(operation, body)
}

/** Gives an answer of that size as the JSON that came, to be read beside the page. */
export function accountFileRequest<Path extends SentPath>(operation: Path, body: SentTo<Path>): Promise<Blob> {
  return send(operation, body, { isFile: true })
}

function ask(operation: string, body: unknown, signal?: AbortSignal): Promise<unknown> {
  if (operation === 'auth/get-session' && body === undefined && !signal) return sharedSession()
  if (operation.startsWith('auth/') && body !== undefined) clearAccountSessionCache()
  const answer = send(operation, body, { signal })
  return body === undefined ? answer : noteSave(answer)
}

function sharedSession(): Promise<AnswerAt<'auth/get-session'>> {
  if (cachedSession && cachedSession.until > performance.now()) return cachedSession.result
  const entry = {
    until: performance.now() + sessionCacheTime,
    result: send<AnswerAt<'auth/get-session'>>('auth/get-session'),
  }
  cachedSession = entry
  entry.result.catch(() => {
    if (cachedSession === entry) clearAccountSessionCache()
  })
  return entry.result
}

interface SendOptions {
  signal?: AbortSignal | undefined
  humanCheckToken?: string | undefined
  /** The answer is wanted as it came; a refusal is read all the same. */
  isFile?: boolean
}

async function send<Answer>(operation: string, body?: unknown, options: SendOptions = {}): Promise<Answer> {
  const [name = ''] = operation.split('?')
  const changes = body !== undefined && changesAccount.has(operation)
  if (changes) await accountServicePorts.disconnectOwnerWidget(readValue(accountTokenKey) ?? '')
  if (!installCheckDone()) await ensureInstallCheck()
  const token = await usableToken(operation)
  const response = await fetchAnswer(operation, body, { ...options, token })
  const { ok, status } = response
  if (token && (status === 401 || (status === 403 && operation.startsWith('owner/monitor')))) await releaseWidget(token)
  const answer = options.isFile && ok && !isPage(response) ? await response.blob() : await readAnswer(response)
  if (token && ok && showsNoOwner(name, answer)) await releaseWidget(token)
  const pageTells = status === 401 && heedEndedSession(operation, token)
  if (!ok) {
    const accountId = fieldOf(answer, 'accountId')
    throw new AccountError(
      pageTells ? '' : sentenceIn(answer),
      status,
      typeof accountId === 'string' ? accountId : undefined,
    )
  }

  const newToken = response.headers.get('set-auth-token')
  if (newToken) keepAccountToken(newToken)
  if (name === 'library') keepValue(activeAccountKey, 'yes')
  if (operation === 'auth/sign-out') {
    keepValue(activeAccountKey, null)
    keepAccountToken(null)
  }
  if (body !== undefined && operation.startsWith('auth/')) {
    clearAccountSessionCache()
    notifyCharacterSheetChange()
  }
  if (changes) announceAccountChange(operation === 'auth/sign-in/email')
  return answer as Answer
}

/** Without a body, the request only reads. */
async function fetchAnswer(
  operation: string,
  body: unknown,
  { token, signal, humanCheckToken }: SendOptions & { token: string | null },
): Promise<Response> {
  const isPacked = body instanceof Blob
  const posts = body !== undefined
  const askedAt = Date.now()
  const sendInTime = wholeCampaign.has(operation) ? sendWhole : sendSmall
  const response = await sendInTime(`${accountServicePorts.apiOrigin}/api/account/${operation}`, {
    method: posts ? 'POST' : 'GET',
    headers: {
      accept: 'application/json',
      'x-coinreckon-tabletop': tabletopProtocol,
      ...(posts && { 'content-type': 'application/json' }),
      ...(isPacked && { 'content-encoding': 'gzip' }),
      ...(humanCheckToken && { 'x-captcha-response': humanCheckToken }),
      ...(token && { authorization: `Bearer ${token}` }),
    },
    body: isPacked ? body : posts ? JSON.stringify(body) : undefined,
    credentials: 'omit',
    cache: 'no-store',
    signal,
  })
  heedServerDate(response.headers.get('date'), askedAt)
  return response
}

/** The server turned this session away. Gives back whether the page tells of that by itself. */
function heedEndedSession(operation: string, token: string | null): boolean {
  // An answer may be late: somebody has signed in again since.
  if (token !== readValue(accountTokenKey)) return false
  if (operation === 'activity') keepValue(activeAccountKey, null)
  if (operation.startsWith('auth/')) return false
  endedToken.write(token)
  return globalThis.window?.dispatchEvent(new Event(sessionEndedEvent, { cancelable: true })) === false
}

/** On a device that its DM lent to a player, only the question who is signed in still goes out in the DM's name. */
async function usableToken(operation: string): Promise<string | null> {
  const token = readValue(accountTokenKey)
  const lenders = findLenders()
  if (token === null || lenders.size === 0 || operation.startsWith('auth/')) return token
  const { user } = await sharedSession()
  return user && lenders.has(user.id) ? null : token
}

function announceAccountChange(hasSignedIn: boolean): void {
  keepVerifiedAccount(null)
  noteProof(hasSignedIn)
  window.dispatchEvent(new Event(accountChangedEvent))
  broadcastWorkspaceEvent('account')
}

/** The answer itself matters more here than the widget, which also finds out by itself that its session is over. */
function releaseWidget(token: string): Promise<void> {
  return accountServicePorts.disconnectOwnerWidget(token).catch(() => {})
}

/** A proxy's own page is no answer, whatever it looks like. */
const isPage = ({ headers }: Response) => headers.get('content-type')?.includes('text/html') ?? false

async function readAnswer(response: Response): Promise<unknown> {
  const text = await response.text()
  try {
    if (!isPage(response)) return JSON.parse(text)
  } catch {
    // Told below.
  }
  if (response.status === 413) refuse(proxyLimit)
  // Whatever its status: the page of a hotel, or of a proxy whose server restarts, neither ends a session nor refuses anything.
  throw new AccountError(
    'The account service returned an unreadable response. Refresh the campaign list and try again. Pending actions on this device have been kept.',
    502,
  )
}

function showsNoOwner(operation: string, answer: unknown): boolean {
  const user = fieldOf(answer, 'user')
  return operation === 'auth/get-session'
    ? !user
    : operation === 'library' && !!user && fieldOf(user, 'role') !== 'owner'
}

function sentenceIn(answer: unknown): string {
  const error = fieldOf(answer, 'error')
  const sentence = [fieldOf(error, 'message'), error, fieldOf(answer, 'message')].find(
    (text) => text && typeof text === 'string',
  )
  return typeof sentence === 'string' ? sentence : 'The account service is unavailable. Try again when online.'
}

function fieldOf(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined
}
