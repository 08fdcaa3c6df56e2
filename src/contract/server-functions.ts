import { sha256Hex } from './cryptography.ts'

/**
 * The operations that a page asks of the server, by name, with what goes in and what comes out. Client and server both
 * type against this table.
 */
// oxlint-disable-next-line typescript/no-empty-object-type -- the first operations come with shared rooms
export interface ServerFunctions {}

/** Any table of operations: the mechanism is the same for all of them. */
export type OperationTable<Table> = { [Name in keyof Table]: { in: unknown; out: unknown } }

/** How many bytes an operation may receive when it doesn't say otherwise. */
export const usualBodyLimit = 1_000_000

/** Where an operation is posted to. The id is a hash of its name, so that an older phone build keeps working. */
export async function serverFunctionPath(name: string): Promise<string> {
  return `/_serverFn/${await sha256Hex(name)}`
}
