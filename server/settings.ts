import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { createSecureContext } from 'node:tls'
import type { HostingPlatform } from '#contract/framing-hosts.ts'
import { openRulesSettings, type OpenRulesSettings } from '#contract/open-rules/open5e.ts'
import { z } from '#model/base/schema.ts'
import { readTrustedProxies, type TrustedProxies } from './client-address.ts'

/** A setting that can't be read: its sentence is all that the person at the terminal needs. */
export class SettingFault extends Error {}

const text = z.string().trim()

const environment = z.object({
  PORT: z.coerce.number().int().min(0).max(65_535).default(5300),
  HOST: text.min(1).default('127.0.0.1'),
  PUBLIC_URL: z
    .url({ protocol: /^https?$/ })
    .regex(/^[^/]+\/\/[^/?#@]+\/*$/)
    .optional(),
  DATABASE_URL: text.optional(),
  DATA_DIR: text.min(1).default('data'),
  TLS_CERT: text.optional(),
  TLS_KEY: text.optional(),
  SERVER_SECRET: text.optional(),
  TRUSTED_PROXY: text.optional(),
  ALLOWED_ORIGINS: z
    .string()
    .transform((list) => list.split(',').map((origin) => origin.trim()))
    .pipe(z.array(z.string().regex(/^[a-z][a-z0-9+.-]*:\/\/[^\s/?#@*]+$/)))
    .default([]),
  TURNSTILE_SECRET: text.optional(),
  TURNSTILE_SITE_KEY: text.optional(),
  VITE_HOST_DOMAIN: text.default(''),
  VITE_HOST_SANDBOX_DOMAIN: text.default(''),
  VITE_HOST_LABEL: text.default('edit'),
  VITE_OPEN_RULES_ORIGIN: text.regex(/^(?:https:\/\/[^\s/?#@]+|http:\/\/127\.0\.0\.1:\d+)$/).optional(),
})

const shortestSecret = 32

const expectations: Record<string, string> = {
  PORT: 'a port number from 0 to 65535',
  PUBLIC_URL: 'an address without a path, such as https://campaigns.example',
  VITE_OPEN_RULES_ORIGIN: 'an origin such as https://rules.example',
  ALLOWED_ORIGINS: 'a list such as https://campaigns.example, capacitor://localhost',
}

export interface Certificate {
  cert: Buffer
  key: Buffer
  /** Where the two come from. */
  files: readonly [certificate: string, key: string]
}

export interface Settings {
  port: number
  host: string
  /** Where people reach this server, when that differs from where it listens. */
  publicUrl?: string
  databaseUrl: string
  dataFolder: string
  /** What servers with a common database sign with; if not given, each makes one for itself. */
  secret?: string
  tls?: Certificate
  trustedProxies: TrustedProxies
  /** Other origins whose pages may ask this server: another website of ours, the phone's own pages. */
  allowedOrigins: string[]
  /** The human-check service's keys; with them, signing in needs a solved check. */
  humanCheck?: { secret: string; siteKey: string }
  /** The same that the pages were built with. */
  hostingPlatform: HostingPlatform
  /** The same again. */
  openRules: OpenRulesSettings
}

/** Reads the settings from the environment; an empty one counts as not set. */
export function readSettings(variables: Readonly<Record<string, string | undefined>>): Settings {
  const given = Object.fromEntries(Object.entries(variables).filter(([, value]) => value?.trim()))
  const result = environment.safeParse(given)
  if (!result.success) {
    const name = String(result.error.issues[0]?.path[0])
    throw new SettingFault(`The setting ${name} must be ${expectations[name] ?? 'text'}, not "${given[name]}".`)
  }
  const { PORT, HOST, PUBLIC_URL, DATABASE_URL, DATA_DIR, TLS_CERT, TLS_KEY, TRUSTED_PROXY } = result.data
  if (DATABASE_URL && !/^(?:file|postgres|postgresql):/.test(DATABASE_URL))
    throw new SettingFault('The setting DATABASE_URL must begin with "file:" or "postgres:".')
  const secret = result.data.SERVER_SECRET
  if (secret && secret.length < shortestSecret)
    throw new SettingFault(`The setting SERVER_SECRET needs at least ${shortestSecret} random characters.`)
  const trustedProxies = readTrustedProxies(TRUSTED_PROXY)
  if (!trustedProxies)
    throw new SettingFault('The setting TRUSTED_PROXY must list addresses or networks such as 10.0.0.0/8.')
  return {
    port: PORT,
    host: HOST,
    publicUrl: PUBLIC_URL?.replace(/\/+$/, ''),
    databaseUrl: DATABASE_URL ?? `file:${resolve(DATA_DIR, 'coinreckoner.db')}`,
    dataFolder: resolve(DATA_DIR),
    secret,
    tls: readTls(TLS_CERT, TLS_KEY),
    trustedProxies,
    allowedOrigins: result.data.ALLOWED_ORIGINS,
    humanCheck: readHumanCheck(result.data.TURNSTILE_SECRET, result.data.TURNSTILE_SITE_KEY),
    hostingPlatform: {
      domain: result.data.VITE_HOST_DOMAIN,
      sandboxDomain: result.data.VITE_HOST_SANDBOX_DOMAIN,
      hostLabel: result.data.VITE_HOST_LABEL,
    },
    openRules: openRulesSettings(given),
  }
}

/** With the secret alone, nobody could solve a check, and nobody could sign in. */
function readHumanCheck(secret: string | undefined, siteKey: string | undefined): Settings['humanCheck'] {
  if (!secret && !siteKey) return undefined
  if (!secret || !siteKey)
    throw new SettingFault('TURNSTILE_SECRET and TURNSTILE_SITE_KEY belong together: set both or neither.')
  return { secret, siteKey }
}

function readTls(certificateFile: string | undefined, keyFile: string | undefined): Settings['tls'] {
  if (!certificateFile && !keyFile) return undefined
  if (!certificateFile || !keyFile) throw new SettingFault('TLS_CERT and TLS_KEY belong together: set both or neither.')
  return readCertificate([certificateFile, keyFile])
}

export function readCertificate(files: Certificate['files']): Certificate {
  const [cert, key] = [readSettingFile(files[0]), readSettingFile(files[1])]
  try {
    createSecureContext({ cert, key })
    return { cert, key, files }
  } catch {
    throw new SettingFault(`The files ${files.join(' and ')} are no certificate with its key.`)
  }
}

function readSettingFile(file: string): Buffer {
  try {
    return readFileSync(file)
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT')
      throw new SettingFault(`The certificate file ${file} doesn't exist.`)
    throw new SettingFault(
      `This user may not read the certificate file ${file}. Let it, or name a copy that it may read.`,
    )
  }
}
