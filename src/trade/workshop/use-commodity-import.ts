/*
 * Takes commodity definitions from a built-in list or from text through a review and then into the
 * campaign. `plan` turns either source into a `Review`, and `add` sends exactly that review as one
 * command. Text and selection live in a draft, whereas the review, the mode and the fault are
 * state of this hook alone. Starting a new review or changing the text first discards the old one.
 */
import { useState } from 'react'
import { tellOutcome } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { must } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { Commodity } from '#model/records/trade/commodity.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import {
  type CommodityImportPlan,
  longestCommodityImport,
  parseCommodityImport,
  planCommodityImport,
} from '#model/rules/trade/commodity-import.ts'
import { readShownText } from '#platform/read-text-file.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { assertSeatContext, captureSeatContext, type SeatContext } from '#storage/device/room/seat-context.ts'

/** Goods as they were reviewed: exactly these are added, or none. */
interface Review {
  rows: readonly Commodity[]
  /**
   * Worked out against the economy as it stood at the review; its `before` travels with the
   * command and its `additions` give the number told afterwards.
   */
  plan: CommodityImportPlan
  /** The campaign and seat that it was made in. */
  context: SeatContext
}

/** Whether picked goods are reviewed, or those of a file. */
type ImportMode = 'builtin' | 'file'

/**
 * Serves twice: as the blank draft, and as the values that `add` puts back after an import.
 */
const nothing = {
  text: '',
  fileName: '',
  selection: [] as readonly string[],
  reason: 'Add reviewed commodity definitions',
}

/** Goods on their way into the campaign. Whatever changes what they mean asks for another review. */
export function useCommodityImport(economy: TradeEconomy) {
  const [isOpen, setOpen] = useState(false)
  const [mode, setMode] = useState<ImportMode>('file')
  const [review, setReview] = useState<Review>()
  const [fault, setFault] = useState('')
  const { isBusy, error, send, hush } = useCommandForm({
    done: '',
    failed: 'Could not import commodities. Your draft is retained.',
  })
  const edit = useDraft({
    form: 'commodity-import',
    subject: 'commodity import',
    blank: () => nothing,
    isHolding: isBusy,
  })
  // What remains in `source` is the text and the file's name.
  const { selection, reason, ...source } = edit.draft

  // Runs before every new attempt, so neither an outdated review nor an old message stands beside
  // new input.
  const begin = () => {
    setReview(undefined)
    setFault('')
    hush()
  }
  // Takes a function instead of the rows, so that a parser's refusal is thrown inside the `try`
  // and becomes a fault on screen.
  const plan = (read: () => readonly Commodity[]) => {
    begin()
    try {
      const rows = read()
      setReview({ rows, plan: planCommodityImport(economy, rows), context: captureSeatContext() })
    } catch (problem) {
      setFault(failureText(problem, 'Could not read commodities.'))
    }
  }
  const open = (next: ImportMode) => {
    setMode(next)
    setOpen(true)
  }
  return {
    edit,
    isOpen,
    mode,
    selection,
    source,
    reason,
    review,
    error: fault || error,
    isBusy,
    setSelection: (next: readonly string[]) => edit.change({ selection: next }),
    setReason: (next: string) => edit.change({ reason: next }),
    reviewPicked: (picked: readonly Commodity[]) => {
      open('builtin')
      plan(() => picked)
    },
    openFile: () => {
      open('file')
      begin()
    },
    close: () => {
      // An import under way keeps the dialog open, so its outcome can still be shown there.
      if (!isBusy) setOpen(false)
    },
    write: (text: string) => {
      begin()
      edit.change({ text })
    },
    load: async (file: File) => {
      begin()
      try {
        // The size is checked before the file is read, so an oversized one is never loaded and the
        // text in the draft stays as it was.
        must(file.size <= longestCommodityImport, 'Choose a file no larger than 512,000 bytes.')
        edit.change({ text: await readShownText(file, 'JSON, CSV and TSV files'), fileName: file.name })
      } catch (problem) {
        setFault(failureText(problem, 'Could not read file.'))
      }
    },
    reviewText: () => plan(() => parseCommodityImport(source.text)),
    add: ({ rows, plan: { before, additions }, context }: Review) =>
      void send(
        () => {
          // Checked when the command is built, against the seat captured at the review, since
          // campaign or seat may have changed in between.
          assertSeatContext(context)
          return { kind: 'trade-commodity-import', before, commodities: [...rows], reason }
        },
        (told) => {
          tellOutcome(told, told.text)
          // Only the source that was used is emptied. After a file import the text and file name
          // go and the picked selection stays; after a built-in import it is the other way round.
          // The reason returns to its default in both cases.
          const { selection: none, reason: usual, ...noText } = nothing
          edit.settle({ ...edit.draft, ...(mode === 'file' ? noText : { selection: none }), reason: usual })
          setReview(undefined)
          setOpen(false)
        },
        `${countOf(additions.length, 'commodity definition')} added.`,
      ),
  }
}
