import { randomBytes } from 'node:crypto'

/** Makes an empty database on the PostgreSQL server at an address, for one test. */
export async function createPostgres(address: string, kind = "encoding 'UTF8'") {
  const { default: pg } = await import('pg')
  const name = `coinreckoner_test_${randomBytes(6).toString('hex')}`
  const run = async (statement: string) => {
    const client = new pg.Client(address)
    await client.connect()
    await client.query(statement).finally(() => client.end())
  }
  await run(`create database ${name} ${kind} template template0`)
  const url = new URL(address)
  url.pathname = `/${name}`
  return { url: url.href, drop: () => run(`drop database ${name}`) }
}
