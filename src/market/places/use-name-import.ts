/*
 * Takes pasted or loaded names through a review into the campaign. `write`, `aim` and `load` fill
 * a draft, `plan` parses it into rows and a plan to look over, and `bring` sends that review as
 * one command. Editing through these drops the review, so what is sent matches what was last
 * planned. Faults from reading or parsing are held here, and a refused command's error is shown
 * beside the review it belongs to.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { tellOutcome } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { must } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import type { NameImportRow } from '#model/records/places/name-import-row.ts'
import { type NameImportPlan, planNameImport } from '#model/rules/places/plan-name-import.ts'
import { readTextFile } from '#platform/read-text-file.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { assertSeatContext, captureSeatContext, type SeatContext } from '#storage/device/room/seat-context.ts'
import { longestNameImport, type NameImportFormat, nameImportFormats, parseNameImport } from './parse-name-import.ts'

interface Names {
  text: string
  format: NameImportFormat
  fileName: string
  /** What a plain list names, and where. */
  target: { kind: NameImportRow['kind']; parentId: string }
}

const noNames: Names = { text: '', format: 'auto', fileName: '', target: { kind: 'region', parentId: '' } }

interface Review {
  id: string
  rows: NameImportRow[]
  plan: NameImportPlan
  /** The campaign and seat that it was made in. */
  context: SeatContext
}

/** Names on their way into the campaign. Whatever changes what they mean asks for another review. */
export function useNameImport(market: MarketState, onDone: () => void) {
  const shops = useLedgerValue((table) => table.shops) ?? []
  const [review, setReview] = useState<Review>()
  // The id of the review whose command failed. The command's error shows only while that same
  // review is open, so a fresh plan starts without the old message. A missing review has an
  // undefined id, which differs from the initial text.
  const [refusedId, setRefusedId] = useState('')
  const [fault, setFault] = useState('')
  const { isBusy, error, send } = useCommandForm({ done: '', failed: 'Could not import the names.' })
  const edit = useDraft({ form: 'name-import', subject: 'name import', blank: () => noNames, isHolding: isBusy })
  const { target, ...names } = edit.draft

  const begin = () => {
    setReview(undefined)
    setFault('')
  }
  const write = (next: Partial<Names>) => {
    begin()
    edit.change(next)
  }
  const clear = () => {
    begin()
    // Text, format and file name go back to blank, but the target stays, so a second list for the
    // same place needs no new aim.
    edit.settle({ ...noNames, target })
  }
  /** What a plain list names, and where. */
  const aim = (kind: NameImportRow['kind'], parentId = '') => {
    write({ target: { kind, parentId } })
  }
  const load = async (file: File) => {
    begin()
    try {
      // "Towns.CSV" gives "csv". A name without a dot gives -1 + 1 = 0, so the whole name is taken
      // as the ending.
      const ending = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase()
      const format = nameImportFormats.find((known) => known === ending)
      must(format, 'Choose a TXT, CSV, TSV or JSON file.')
      must(file.size <= longestNameImport, 'Choose a file no larger than 128 KB.')
      // A failed read becomes undefined, which the next check turns into a refusal. An empty file
      // gives an empty text and passes.
      const text = await readTextFile(file).catch(() => undefined)
      must(text !== undefined, 'Could not read this file.')
      write({ text, format, fileName: file.name })
    } catch (problem) {
      setFault(failureText(problem, 'Could not read this file.'))
    }
  }
  const plan = () => {
    begin()
    try {
      // One id serves both the plan and the review, and `bring` hands it back to mark a refusal.
      const id = randomId()
      const rows = parseNameImport(names.text, target.kind, target.parentId || null, names.format)
      setReview({
        id,
        rows,
        plan: planNameImport({ market, shops, rows, importId: id }),
        context: captureSeatContext(),
      })
    } catch (problem) {
      setFault(failureText(problem, 'Could not read the names.'))
    }
  }
  // The command carries the rows and the plan's `before`, not the planned records; those only
  // supply the counts in the message.
  const bring = async ({ id, rows, plan: { before, ...created }, context }: Review) => {
    const worked = await send(
      () => {
        // The review was planned against one campaign and seat, so its context is checked before
        // the command is built.
        assertSeatContext(context)
        return { kind: 'market-name-import', before, rows }
      },
      (told) => {
        tellOutcome(told, told.text)
        clear()
        onDone()
      },
      `${countOf(created.locations.length, 'location')} and ${countOf(created.shops.length, 'shop')} imported.`,
    )
    if (!worked) setRefusedId(id)
  }
  return {
    edit,
    names,
    target,
    review,
    error: fault || (review?.id === refusedId ? error : ''),
    isBusy,
    write,
    clear,
    aim,
    load,
    plan,
    bring,
  }
}
