import { once } from 'node:events'
import { createServer as createSecureServer, Server as SecureServer } from 'node:https'
import { type AddressInfo, createServer } from 'node:net'
import { resolve } from 'node:path'
import { createAdaptorServer } from '@hono/node-server'
import { startApp } from './app.ts'
import { faultSentence } from './fault-sentence.ts'
import { followCertificate } from './follow-certificate.ts'
import { listen } from './limit-connections.ts'
import { servePages } from './pages.ts'
import { answerPlainToo } from './plain-too.ts'
import { addressToOpen, secureAddress, toldToHost } from './reach.ts'
import { readSettings, type Settings } from './settings.ts'

const closingTime = 5000

/** Starts the server and says where it is; a fault that the person at the terminal can mend gets one sentence. */
try {
  const settings = readSettings(process.env)
  const leavePort = await takePort(settings).catch((error: Error) => stop(listenFault(error, settings)))
  const website = resolve(import.meta.dirname, '../dist/client')
  const running = await startApp(settings, website, { hasWorkers: true })
  await servePages(running.app, website, settings)
  const server = createAdaptorServer({
    fetch(request, bindings) {
      const location = secureAddress(settings, request.url)
      // For as long as there is a certificate: no browser may remember it.
      if (location) return new Response(null, { status: 307, headers: { location, 'cache-control': 'no-store' } })
      return running.app.fetch(request, bindings)
    },
    hostname: settings.host,
    ...(settings.tls && {
      createServer: createSecureServer,
      serverOptions: { cert: settings.tls.cert, key: settings.tls.key },
    }),
  })
  if (settings.tls) answerPlainToo(server)
  if (settings.tls && server instanceof SecureServer) followCertificate(server, settings.tls)
  server.on('error', (error) => stop(listenFault(error, settings)))
  await leavePort()
  const stopListening = listen(server, settings, (address) => void greet(settings, address))
  const close = () => {
    void stopListening()
      .then(() => running.close())
      .then(() => process.exit(0))
    setTimeout(() => process.exit(0), closingTime).unref()
  }
  process.once('SIGINT', close)
  process.once('SIGTERM', close)
} catch (error) {
  const sentence = faultSentence(error)
  if (!sentence) throw error
  stop(sentence)
}

/**
 * Has the port to itself until the data is open. Whoever has it already may be an earlier version of this server, which runs
 * on that data and couldn't read it any more after an update; and two servers that begin at once would share it unnoticed,
 * as the system lets all queues of one user do.
 */
async function takePort({ port, host }: Settings): Promise<() => Promise<unknown>> {
  const early = createServer((socket) => socket.destroy()).listen({ port, host })
  await once(early, 'listening')
  return () => once(early.close(), 'close')
}

async function greet(settings: Settings, address: AddressInfo): Promise<void> {
  for (const line of await toldToHost(settings, addressToOpen(settings, address))) console.log(line)
}

function listenFault(error: Error, { port, host }: Settings): string {
  const code = 'code' in error ? error.code : undefined
  if (code === 'EADDRINUSE')
    return `Port ${port} is taken. Stop the other program, or set PORT to another number. A second server from this folder needs another DATA_DIR, too: with the same one, it opens the same accounts and campaigns.`
  if (code === 'EACCES') return `This user may not listen on port ${port}. Set PORT to a number above 1023.`
  if (['EADDRNOTAVAIL', 'ENOTFOUND', 'EAI_AGAIN', 'EINVAL'].includes(String(code)))
    return `This machine has no address ${host}. Set HOST to one that it has, or to 0.0.0.0 for all of them.`
  return error.message
}

function stop(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}
