import { networkInterfaces } from 'node:os'
import { startRulesService } from '../server/testing/rules-service.ts'
import { spawnServer } from '../server/testing/server-process.ts'

/** Whether a server on this machine can be reached by another name than the machine’s own. */
export const isInNetwork = Object.values(networkInterfaces())
  .flat()
  .some((network) => network?.family === 'IPv4' && !network.internal)

/** Starts the built server on a free port, with a few open rules to look up, and waits until it says where it is. */
export async function startServer(
  dataFolder: string,
  host = '127.0.0.1',
  databaseUrl = '',
): Promise<{ site: string; stop: () => Promise<void> }> {
  const rules = await startRulesService()
  const server = spawnServer('server/main.ts', {
    PORT: '0',
    HOST: host,
    PUBLIC_URL: '',
    DATABASE_URL: databaseUrl,
    DATA_DIR: dataFolder,
    TRUSTED_PROXY: '127.0.0.1',
    VITE_OPEN_RULES_ORIGIN: rules.origin,
  })
  const closed = new Promise<void>((done) => server.once('close', () => done()))
  void closed.then(() => rules.close())
  // Journeys through a network play at the address that others open.
  const told = host === '0.0.0.0' ? /in your network open (\S+)/ : /open at (\S+)/
  const site = await new Promise<string>((done, fail) => {
    let text = ''
    server.stdout.on('data', (chunk: Buffer) => {
      text += chunk.toString()
      const address = told.exec(text)?.[1]
      if (address) done(address)
    })
    server.once('close', () => fail(new Error(`The server stopped before it was open. ${text}`)))
  })
  return {
    site,
    stop: () => {
      server.kill('SIGTERM')
      return closed
    },
  }
}
