/*
 * Browsers have cryptography for secure pages only. On a home network without a certificate, an audited library does the
 * same, byte for byte. Lint sends everybody here who would use the browser's own.
 */

type Bytes = Uint8Array<ArrayBuffer>

const utf8 = new TextEncoder()

const loadLibrary = () => import('./cryptography-library.ts')

/** Loads now what later calls need, so that they work without a connection too. */
export async function preloadCryptography(): Promise<void> {
  if (!crypto.subtle) await loadLibrary()
}

/** An id that nobody else has drawn or can foresee. */
export function randomId(): string {
  if (crypto.randomUUID) return crypto.randomUUID()
  const digits = hexText(crypto.getRandomValues(new Uint8Array(16)))
  // The two fixed digits mark a UUID as a random one.
  return digits.replace(/(.{8})(.{4}).(.{3}).(.{3})/, '$1-$2-4$3-a$4-')
}

export function hexText(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

export async function sha256(data: Bytes): Promise<Bytes> {
  if (!crypto.subtle) return (await loadLibrary()).sha256(data)
  return new Uint8Array(await crypto.subtle.digest('SHA-256', data))
}

/** The same for a large file, piece by piece: browsers want all of it at once, and copy it while the page waits. */
export async function sha256InPieces(): Promise<{ update: (piece: Uint8Array) => unknown; digest: () => Uint8Array }> {
  return (await loadLibrary()).sha256.create()
}

/** The SHA-256 of a text, as 64 hexadecimal digits. */
export async function sha256Hex(text: string): Promise<string> {
  return hexText(await sha256(utf8.encode(text)))
}

/** 32 bytes out of a password, by PBKDF2 with SHA-256. Where the library does it, the page goes on meanwhile. */
export async function stretchPassword(password: string, saltText: string, iterations: number): Promise<Bytes> {
  const [secret, salt] = [utf8.encode(password), utf8.encode(saltText)]
  if (!crypto.subtle) {
    const { pbkdf2Async, sha256: hash } = await loadLibrary()
    return pbkdf2Async(hash, secret, salt, { c: iterations })
  }
  const key = await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits'])
  const settings = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations }
  return new Uint8Array(await crypto.subtle.deriveBits(settings, key, 256))
}

interface Cipher {
  encrypt(plain: Bytes): Bytes | Promise<Bytes>
  /** Throws for another key and for damaged data. */
  decrypt(data: Bytes): Bytes | Promise<Bytes>
}

export async function aesGcm(key: Bytes, iv: Bytes): Promise<Cipher> {
  if (!crypto.subtle) return (await loadLibrary()).gcm(key, iv)
  const ownKey = await crypto.subtle.importKey('raw', key, 'AES-GCM', false, ['encrypt', 'decrypt'])
  const settings = { name: 'AES-GCM', iv }
  return {
    encrypt: async (plain) => new Uint8Array(await crypto.subtle.encrypt(settings, ownKey, plain)),
    decrypt: async (data) => new Uint8Array(await crypto.subtle.decrypt(settings, ownKey, data)),
  }
}
