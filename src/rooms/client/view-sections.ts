import type { RoomResponse, SeatCredential, SectionsAnswer, ViewSections } from '#contract/rooms/room-answers.ts'
import { sectionHashLimit } from '#contract/rooms/room-inputs.ts'
import { isRecord } from '#model/base/is-record.ts'
import {
  addLargeLoadProgress,
  assertLoadNotPaused,
  continueLargeLoad,
  endLargeLoad,
  startLargeLoad,
} from '#platform/large-load.ts'
import { shareUnchanged } from '#storage/rules/share-unchanged.ts'
import { assembleViewSections, valueAt, type ViewTable } from './assemble-view.ts'
import { afterChange, type SavedChange } from './saved-change.ts'

/*
 * A campaign can be large, and every seat needs it again after each change. So a room names the parts of a seat's view
 * by their content, and sends only those that the device doesn't hold.
 */

/** What a question for a room answer says besides the seat. */
type Held = { viewSections: string[] }

interface SectionSource {
  readSections: (question: SeatCredential & { hashes: string[] }) => Promise<SectionsAnswer>
  /** The whole room in one answer, for when its sections can't be had. */
  fullRead: (question: SeatCredential) => Promise<RoomResponse>
}

/** The room no longer has what its answer named: somebody changed it meanwhile. */
class SectionsIncompleteError extends Error {
  override name = 'SectionsIncompleteError'
}

const mostAttempts = 3

export function createViewSectionClient({ readSections, fullRead }: SectionSource) {
  let owner = ''
  /** Each section as the frozen value that it came to. What didn't change is the very same object in every view. */
  let held = new Map<string, unknown>()
  let latest: ViewTable | undefined

  function clearViewSectionCache(): void {
    owner = ''
    held = new Map()
    latest = undefined
  }

  function sectionsOf({ code, token }: SeatCredential): Map<string, unknown> {
    const seat = `${code.trim().toUpperCase()}\n${token}`
    if (seat !== owner) clearViewSectionCache()
    owner = seat
    return held
  }

  const heldSections = (seat: SeatCredential) => [...sectionsOf(seat).keys()].slice(0, sectionHashLimit)

  /** Fills in what an answer only names. One without sections, such as that nothing changed, is whole already. */
  async function complete<Answer>(answer: Answer, { code, token }: SeatCredential): Promise<Answer> {
    if (!isRecord(answer) || !answer['viewSections']) return answer
    const { viewSections, table, ...rest } = answer as Record<string, unknown>
    const { entries, data = {} } = viewSections as ViewSections
    const sections = sectionsOf({ code, token })
    const paths = new Map(entries.map(({ h, p }) => [h, p]))
    const take = (texts: Readonly<Record<string, string>>) => {
      for (const [hash, text] of Object.entries(texts))
        sections.set(hash, shareUnchanged(valueAt(latest, paths.get(hash) ?? []), JSON.parse(text)))
    }
    take(data)
    const missing = new Map(entries.flatMap(({ h, b }) => (sections.has(h) ? [] : [[h, b]])))
    if (missing.size > 0) await download({ code, token }, missing, take)
    // Whoever paused it near its end has all of it by now.
    continueLargeLoad()
    latest = shareUnchanged(latest, assembleViewSections(table as ViewTable, entries, sections)) as ViewTable
    for (const hash of sections.keys()) if (!paths.has(hash)) sections.delete(hash)
    return { ...rest, table: latest } as Answer
  }

  async function download(
    seat: SeatCredential,
    missing: ReadonlyMap<string, number>,
    take: (texts: Readonly<Record<string, string>>) => void,
  ): Promise<void> {
    const room = seat.code.trim().toUpperCase()
    assertLoadNotPaused(room)
    const totalBytes = [...missing.values()].reduce((sum, bytes) => sum + bytes, 0)
    startLargeLoad(room, totalBytes, missing.size)
    try {
      let left = [...missing.keys()]
      while (left.length > 0) {
        assertLoadNotPaused(room)
        const { sections, missing: gone } = await readSections({ ...seat, hashes: left.slice(0, sectionHashLimit) })
        const texts = Object.values(sections)
        if (gone.length > 0 || texts.length === 0) throw new SectionsIncompleteError()
        take(sections)
        addLargeLoadProgress(
          texts.reduce((sum, text) => sum + text.length, 0),
          texts.length,
        )
        left = left.filter((hash) => !(hash in sections))
      }
    } finally {
      endLargeLoad()
    }
  }

  /** Makes a read of the room give the whole view. */
  function roomRead<Question extends SeatCredential, Answer>(
    operation: (question: Question & Held) => Promise<Answer>,
  ) {
    return async (question: Question): Promise<Answer | RoomResponse> => {
      for (let attempt = 0; attempt < mostAttempts; attempt += 1) {
        try {
          const answer = await operation({ ...question, viewSections: heldSections(question) })
          return await complete(answer, question)
        } catch (error) {
          if (!(error instanceof SectionsIncompleteError)) throw error
        }
      }
      return fullRead(question)
    }
  }

  /** The same for what changes the room: it is sent once, whatever becomes of the answer. */
  function roomWrite<Question extends SeatCredential>(
    operation: (question: Question & Held) => Promise<RoomResponse | null>,
  ) {
    return async (question: Question): Promise<SavedChange> => {
      const answer = await operation({ ...question, viewSections: heldSections(question) })
      const whole = complete(answer, question).catch(() => fullRead(question))
      return { saved: await afterChange(() => whole) }
    }
  }

  return { roomRead, roomWrite, clearViewSectionCache }
}
