import { type ChildProcess, spawn } from 'node:child_process'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type OtherBrowser, pressing, typing } from './visitor.ts'

/** A window can't be narrower than the browser's own buttons: without a margin, all of them fit above a phone's page. */
const ownStyles = `headerbar, toolbar, toolbar *, button, entry, progressbar {
  min-width: 0; min-height: 0; margin: 0; padding: 0; border-width: 0
}
entry { font-size: 1px }`
const ownHeight = 20

const freePort = () =>
  new Promise<number>((done) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const address = server.address()
      server.close(() => done(typeof address === 'object' && address ? address.port : 0))
    })
  })

/** Speaks WebDriver with the small browser that comes with WebKitGTK. */
export async function startWebKit(driver: string): Promise<OtherBrowser> {
  const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1920x1280x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const display = await new Promise<string>((done, fail) => {
    screen.stdio[3]?.once('data', (name) => done(`:${String(name).trim()}`))
    screen.once('close', () => fail(new Error('There is no screen for WebKit.')))
  })
  const settings = await mkdtemp(join(tmpdir(), 'coinreckoner-webkit-'))
  await mkdir(join(settings, 'gtk-3.0'))
  await writeFile(join(settings, 'gtk-3.0/gtk.css'), ownStyles)
  // Without a graphics card, to put pages together in layers takes a quarter of all the work.
  const env = { ...process.env, DISPLAY: display, XDG_CONFIG_HOME: settings, WEBKIT_DISABLE_COMPOSITING_MODE: '1' }
  const drivers: { process: ChildProcess; quit: () => Promise<unknown> }[] = []

  return {
    openWindow: async ({ width, height }) => {
      // Each driver has one browser, and each browser one device.
      const port = await freePort()
      const process = spawn(driver, [`--port=${port}`], { env, stdio: 'ignore' })
      const send = async (method: string, path: string, body?: object) => {
        const answer = await fetch(`http://127.0.0.1:${port}/session${path}`, { method, body: JSON.stringify(body) })
        const { value } = (await answer.json()) as { value: unknown }
        if (!answer.ok) throw new Error(`${path}: ${JSON.stringify(value)}`)
        return value
      }
      const begin = async (): Promise<unknown> => {
        const capabilities = { alwaysMatch: { timeouts: { script: 600_000, pageLoad: 600_000 } } }
        try {
          return await send('POST', '', { capabilities })
        } catch (error) {
          // It doesn't say when it is ready.
          if (!(error instanceof TypeError) || process.exitCode !== null) throw error
          await new Promise((done) => setTimeout(done, 50))
          return begin()
        }
      }
      const { sessionId } = (await begin()) as { sessionId: string }
      const tell = (path: string, body: object) => send('POST', `/${sessionId}${path}`, body)
      drivers.push({ process, quit: () => send('DELETE', `/${sessionId}`) })
      await tell('/window/rect', { width, height: height + ownHeight })
      const act = (actions: object[]) => tell('/actions', { actions })
      return {
        goTo: (url) => tell('/url', { url }),
        evaluate: async (expression) => {
          const script = `${expression}.then((text) => arguments[0]([text]), (error) => arguments[0]([null, String(error)]))`
          const [text, fault] = (await tell('/execute/async', { script, args: [] })) as [string | null, string?]
          if (text === null) throw new Error(fault)
          return text
        },
        press: (x, y) => act(pressing(x, y)),
        type: (text) => act(typing(text)),
        takePicture: async () => {
          // A picture is taken when the page is next drawn. One at rest never is, so something has to change.
          const script = 'document.body.animate({ opacity: [1, 0.99] }, 60_000)'
          await tell('/execute/sync', { script, args: [] })
          return String(await send('GET', `/${sessionId}/screenshot`))
        },
      }
    },
    close: async () => {
      for (const { process, quit } of drivers) {
        await quit()
        process.kill()
      }
      screen.kill()
      await rm(settings, { recursive: true, force: true, maxRetries: 3 })
    },
  }
}
