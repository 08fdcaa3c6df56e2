import { createHmac } from 'node:crypto'

/** Makes the name under which something is counted: without this server's secret, nobody can tell what it stands for. */
export type KeyedHash = (purpose: string, value: string) => string

export function keyedHash(secret: string): KeyedHash {
  return (purpose, value) => createHmac('sha256', secret).update(`${purpose}\0${value}`).digest('base64url')
}
