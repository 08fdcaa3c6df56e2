/*
 * Runs an HTTPS server on real files and replaces these while it runs. Looks come every 5
 * milliseconds, so the test polls what new connections are shown and what was logged, instead of
 * counting looks. One connection from before the change stays open throughout, to show that it is
 * still answered.
 */
import { once } from 'node:events'
import { renameSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { connect, type TLSSocket } from 'node:tls'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCertificate } from './follow-certificate.ts'
import { readSettings } from './settings.ts'
import { certificateFiles, renewedCertificate } from './testing/certificates.ts'

afterEach(() => void vi.restoreAllMocks())

test('a renewed certificate is taken over once both files fit, and who is connected stays so', async () => {
  const files = certificateFiles()
  const { tls } = readSettings(files)
  if (!tls) throw new Error('There is a certificate.')
  const faults = vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'log').mockReturnValue()
  const server = createServer({ cert: tls.cert, key: tls.key }, (_, response) => response.end('here'))
  followCertificate(server, tls, 5)
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const lines: TLSSocket[] = []
  const open = async () => {
    const line = connect({ port: (server.address() as AddressInfo).port, rejectUnauthorized: false })
    lines.push(line)
    await once(line, 'secureConnect')
    return line
  }
  const nameOf = (line: TLSSocket) => line.getPeerCertificate().subjectaltname
  const early = await open()

  writeFileSync(files.TLS_CERT, renewedCertificate.cert)
  // The new certificate doesn't fit the old key, so each look fails in the same way. The count
  // stays at one because a fault equal to the last one isn't logged again.
  await expect.poll(() => faults.mock.calls.length).toBe(1)
  expect(nameOf(await open())).toBe('DNS:club.example')
  writeFileSync(`${files.TLS_KEY}.new`, renewedCertificate.key)
  renameSync(`${files.TLS_KEY}.new`, files.TLS_KEY)
  // A connection keeps the certificate of its handshake, so each poll has to open a new one.
  await expect.poll(async () => nameOf(await open())).toBe('DNS:new.example')

  early.write('GET / HTTP/1.1\r\nhost: a\r\n\r\n')
  expect(String(await once(early, 'data'))).toContain('here')

  // A copy that nobody renews ends long after the start.
  vi.useFakeTimers({ now: new Date('2126-12-01'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // With `Date` alone replaced, the interval goes on in real time and the next look finds the
  // changed year.
  await expect.poll(() => faults.mock.lastCall).toEqual([expect.stringContaining('ends on 2126-12')])
  expect(faults).toHaveBeenCalledTimes(2)
  // The server's `close` event waits for open connections, so these have to go first.
  for (const line of lines) line.destroy()
  server.close()
  await once(server, 'close')
})
