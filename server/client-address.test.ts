/*
 * Checks whose address counts behind proxies, which proxy lists are refused, and which addresses
 * make up one network.
 */
import { Hono } from 'hono'
import { expect, test } from 'vitest'
import { clientAddress, networkOf, readTrustedProxies } from './client-address.ts'

test.each([
  // trusted proxies, the caller's own address, what it forwards, whom we see
  ['', '203.0.113.9', '198.51.100.1', '203.0.113.9'],
  ['10.0.0.0/8', '203.0.113.9', '198.51.100.1', '203.0.113.9'],
  ['10.0.0.0/8', '::ffff:10.1.2.3', '198.51.100.1', '198.51.100.1'],
  // The caller wrote the first one itself; the proxy added the second.
  ['10.0.0.0/8', '10.1.2.3', '1.1.1.1, 198.51.100.1', '198.51.100.1'],
  ['10.0.0.0/8, ::1', '::1', '1.1.1.1, 198.51.100.1, 10.0.0.7', '198.51.100.1'],
  ['10.0.0.0/8', '10.1.2.3', 'nonsense', '10.1.2.3'],
])('with "%s" trusted, %s forwarding "%s" is %s', async (trusted, remoteAddress, forwarded, seen) => {
  const proxies = readTrustedProxies(trusted)
  const app = new Hono().get('/', (context) => context.text(proxies ? clientAddress(context, proxies) : 'unreadable'))
  const headers = { 'x-forwarded-for': forwarded }
  // The third argument becomes the context's env, where clientAddress looks for the socket.
  const answer = await app.request('/', { headers }, { incoming: { socket: { remoteAddress } } })
  expect(await answer.text()).toBe(seen)
})

// A bare slash must not read as length 0, which would trust every IPv4 address.
test.each(['nowhere', '10.0.0.0/33', '10.0.0.0/x', '10.0.0.0/'])('"%s" is no trusted proxy', (list) =>
  expect(readTrustedProxies(list)).toBeUndefined(),
)

// Seventeen characters hold 14 hex digits and three colons, thus 56 bits: 2ff is filled up to 02ff
// and cut to 02.
test.each([
  ['198.51.100.1', '198.51.100.1'],
  ['2001:db8:1:2ff:3:4:5:6', '2001:0db8:0001:02'],
  ['2001:db8::6', '2001:0db8:0000:00'],
  ['::1', '0000:0000:0000:00'],
])('%s belongs to the network %s', (address, network) => expect(networkOf(address)).toBe(network))
