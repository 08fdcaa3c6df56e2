import type { MiddlewareHandler } from 'hono'
import type { OwnerMonitorSnapshot, ServiceHealth } from '#contract/accounts/monitor-snapshot.ts'
import type { ReadOpen5e } from '#contract/open-rules/open5e.ts'
import type { CleaningStep } from '../cleaning.ts'
import type { Database } from '../database/connect.ts'
import { reportFault } from '../report-fault.ts'
import { collect } from './collect.ts'
import { type Checked, checkComponents, type RulesFault, type Surroundings } from './components.ts'
import { healthOf } from './overall.ts'
import { within } from './patience.ts'
import { makeDueReport } from './reports.ts'
import { readSnapshot } from './snapshot.ts'
import { forgetOldMinutes, minute, TrafficCounter } from './traffic.ts'

/** Work of one minute that takes longer is left alone: what it does is done once, whoever does it again. */
const longestWork = 4 * minute

/** The server waits no longer than this for its last numbers when it closes. */
const closingTime = 1000

/**
 * Watches over this server and, with the others of its database, writes down how the service is. All of them do so in the
 * same minute: what is written has a key that lets only the first one in.
 */
export class Monitor {
  readonly #database: Database
  readonly #surroundings: Surroundings
  readonly #now: () => number
  readonly #traffic = new TrafficCounter()
  #checking: Promise<Checked> | undefined
  #working: Promise<void> | undefined
  #isClosed = false
  #timer: NodeJS.Timeout | undefined

  constructor(
    database: Database,
    { dataFolder, website }: Pick<Surroundings, 'dataFolder' | 'website'>,
    now: () => number = () => Date.now(),
  ) {
    this.#database = database
    this.#surroundings = { dataFolder, website, startedAt: now(), cleanedAt: now() }
    this.#now = now
  }

  /** Counts what the server answers. */
  get count(): MiddlewareHandler {
    return this.#traffic.count
  }

  /** The last step of cleaning up tells that the others are through. */
  readonly cleaned: CleaningStep = async () => {
    this.#surroundings.cleanedAt = this.#now()
    return false
  }

  readonly noteRules = (fault?: RulesFault): void => {
    this.#surroundings.rulesFault = fault
  }

  /** Remembers whether the open rules answered. */
  watchRules(read: ReadOpen5e, note = this.noteRules): ReadOpen5e {
    return async (...question) => {
      try {
        const answer = await read(...question)
        note()
        return answer
      } catch (error) {
        const message = error instanceof Error ? error.message : String(error)
        note({ at: this.#now(), message })
        throw error
      }
    }
  }

  /** Who asks while somebody else's checks are under way gets theirs: a slow database isn't asked more and more. */
  readonly #check = (): Promise<Checked> => {
    this.#checking ??= checkComponents(this.#database, this.#surroundings, this.#now).finally(() => {
      this.#checking = undefined
    })
    return this.#checking
  }

  async health(): Promise<ServiceHealth> {
    return healthOf(await this.#check(), this.#now())
  }

  async snapshot(account: { name: string; email: string }): Promise<OwnerMonitorSnapshot> {
    return readSnapshot(this.#database, account, await this.#check(), this.#surroundings.website, this.#now())
  }

  /** Works just after each minute of the clock, for as long as the server runs. */
  start(): this {
    const untilNext = minute - (this.#now() % minute)
    this.#timer = setTimeout(() => {
      this.start()
      if (this.#working) return
      this.#working = within(longestWork, this.work())
        .catch((error: unknown) => reportFault('The monitor’s work took too long', error))
        .finally(() => {
          this.#working = undefined
        })
    }, untilNext)
    this.#timer.unref()
    return this
  }

  async work(): Promise<void> {
    const { db } = this.#database
    const steps = [
      () => this.#traffic.save(db, this.#now()),
      () => forgetOldMinutes(db, this.#now()),
      () => collect(this.#database, this.#check, this.#now),
      () => makeDueReport(db, this.#now()),
    ]
    for (const step of steps) {
      if (this.#isClosed) return
      try {
        await step()
      } catch (error) {
        reportFault('The monitor could not do its work', error)
      }
    }
  }

  /** Keeps what was counted since the last minute; a database that doesn't answer holds nobody up. */
  async close(): Promise<void> {
    this.#isClosed = true
    clearTimeout(this.#timer)
    const last = Promise.all([this.#working, this.#traffic.save(this.#database.db, this.#now())])
    await within(closingTime, last).catch(() => undefined)
  }
}
