/*
 * Starts a headless Firefox and drives it over a WebSocket with numbered JSON commands. The
 * address comes from the browser's error output; after that, a session has to be opened before any
 * window can be. Commands may overlap, because a shared map leads each answer back to its caller
 * by number. Closing ends the process and removes its temporary profile.
 */
import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { type OtherBrowser, pressing, typing } from './visitor.ts'

/** Of each answer, what one of the commands below reads. */
interface Answer {
  /**
   * The number of the command that this answers; events carry none.
   */
  id?: number
  message?: string
  result?: {
    userContext?: string
    context?: string
    data?: string
    result?: { value: string }
    exceptionDetails?: { text: string }
  }
}

/** Speaks WebDriver BiDi, which Firefox understands by itself. */
export async function startFirefox(program: string): Promise<OtherBrowser> {
  const profile = await mkdtemp(join(tmpdir(), 'coinreckoner-firefox-'))
  const firefox = spawn(program, ['--headless', '--remote-debugging-port=0', '--profile', profile], {
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  // Listens from the very start, so that an early end isn't missed. It serves twice: to fail the
  // start and to let `close` wait.
  const closed = new Promise<void>((done) => firefox.once('close', () => done()))
  // With port 0 the browser picks a free port itself, so its address has to be read from what it
  // prints. Once that is found, the later `fail` changes nothing, as a promise settles only once.
  const address = await new Promise<string>((done, fail) => {
    createInterface(firefox.stderr).on('line', (line) => {
      const [, found] = /BiDi listening on (\S+)/.exec(line) ?? []
      if (found) done(found)
    })
    void closed.then(() => fail(new Error('Firefox ended before it was ready.')))
  })
  const socket = new WebSocket(`${address}/session`)
  await new Promise((done) => socket.addEventListener('open', done))
  const waiting = new Map<number | undefined, (answer: Answer) => void>()
  socket.addEventListener('message', ({ data }) => {
    const answer = JSON.parse(String(data)) as Answer
    // Events and other messages that no command waits for are dropped here.
    waiting.get(answer.id)?.(answer)
    waiting.delete(answer.id)
  })
  let count = 0
  const send = async (method: string, params: object) => {
    count += 1
    const id = count
    // The entry is in the map before the command goes out, so no answer can come too early for it.
    const answer = new Promise<Answer>((done) => waiting.set(id, done))
    socket.send(JSON.stringify({ id, method, params }))
    const { result, message } = await answer
    // Commands with nothing to tell still answer with an empty object, so a missing result means
    // an error.
    if (!result) throw new Error(`${method}: ${message}`)
    return result
  }
  await send('session.new', { capabilities: {} })

  return {
    openWindow: async (viewport) => {
      // A user context of its own keeps cookies and storage apart from those of other windows.
      const { userContext } = await send('browser.createUserContext', {})
      const { context } = await send('browsingContext.create', { type: 'window', userContext })
      await send('browsingContext.setViewport', { context, viewport })
      const act = (actions: object[]) => send('input.performActions', { context, actions })
      return {
        goTo: (url) => send('browsingContext.navigate', { context, url, wait: 'complete' }),
        evaluate: async (expression) => {
          const script = { expression, target: { context }, awaitPromise: true }
          const { result, exceptionDetails } = await send('script.evaluate', script)
          // When the expression throws, the answer has exception details in place of a result.
          if (!result) throw new Error(exceptionDetails?.text)
          return result.value
        },
        press: (x, y) => act(pressing(x, y)),
        type: (text) => act(typing(text)),
        // The picture comes as base64 text.
        takePicture: async () => (await send('browsingContext.captureScreenshot', { context })).data ?? '',
      }
    },
    close: async () => {
      firefox.kill()
      // A browser that is still ending may write to its profile, so the folder is removed only
      // afterwards.
      await closed
      await rm(profile, { recursive: true, force: true })
    },
  }
}
