/*
 * Holds a ship's settings while they are edited, in two drafts that act as one: the vessel itself,
 * and the text of its JSON lists. The vessel's draft takes in changes to the stored ship through
 * `mergedVessel`. Written text is parsed and merged only in `read`, so text that doesn't parse can
 * stand until then. Settling or discarding has to deal with both drafts together.
 */
import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { attempt, must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import { readWrittenJson } from '#model/base/written-json.ts'
import { defaultShipConfig } from '#model/records/fleet/default-ship-config.ts'
import { shipConfigSchema } from '#model/records/fleet/ship-config.ts'
import { shipStatsSchema } from '#model/records/fleet/ship-stats.ts'
import { type Vessel, vesselSchema } from '#model/records/fleet/vessel.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'

/** The lists of a ship that are written as JSON. */
export type WrittenList = 'components' | 'upgrades' | 'repairMaterials'

/**
 * Names the lists in the form's labels and in refusals. The `Record` type demands a name for each
 * `WrittenList`.
 */
export const listNames: Readonly<Record<WrittenList, string>> = {
  components: 'Components',
  upgrades: 'Upgrade definitions',
  repairMaterials: 'Repair materials per HP',
}

/** Text that the DM wrote in place of a list, and the list that it was made of. */
interface Written {
  text: string
  /**
   * Base of the merge in `readList`: whatever differs between this and the current list happened
   * after the writing began.
   */
  from: readonly object[]
}

/**
 * A list without an entry here wasn't written by hand, and the one in the vessel's draft counts.
 */
type WrittenLists = Partial<Record<WrittenList, Written>>
const nothingWritten: WrittenLists = {}

/** A ship's settings in work, as fields and three texts. They take over what happens to the ship meanwhile. */
export function useVesselDraft(stored: Vessel | undefined, propertyId: string) {
  const form = `vessel/${propertyId}`
  const subject = 'property operation'
  const edit = useDraft({ form, subject, stored, blank: () => newVessel(propertyId), merge: mergedVessel })
  const { draft, change } = edit
  const { stats, upgrades, repairMaterials } = draft
  // Components lie inside `stats`, the other two on the vessel itself. Gathered here, all three
  // can be looked up by the same key.
  const lists = { components: stats.components, upgrades, repairMaterials }
  // A draft of its own, because half-written JSON fits no `Vessel`.
  const texts = useDraft<WrittenLists>({ form: `${form}/lists`, subject, stored: nothingWritten })
  const written = texts.draft

  // Gives the list to be saved: `current` if nothing was written, otherwise the parsed text merged
  // with `current`.
  const readList = <T extends object>(list: WrittenList, schema: z.ZodType<T[]>, current: T[]): T[] => {
    const own = written[list]
    if (!own) return current
    const entries = attempt(() => readWrittenJson(schema, own.text))
    if (typeof entries === 'string') return refuse(`${listNames[list]}: ${entries}`)
    // A three-way merge of base, the DM's text and the current list. If the text renames the sails
    // while a storm damages the helm, the new name and the damage both stay.
    const merged = mergeUnlessClashing<{ entries: readonly object[] }>(
      { entries: own.from },
      { entries },
      { entries: current },
    )
    // No result means that both sides changed the same thing. Refusing leaves the written text
    // where it is, so it can still be copied.
    must(merged, `${listNames[list]}: they changed elsewhere. Copy your text and discard the JSON edits to see how.`)
    return merged.entries as T[]
  }
  return {
    ...edit,
    // `change` replaces `stats` as a whole, so the other stats have to be carried along.
    changeStats: (changes: Partial<Vessel['stats']>) => change({ stats: { ...stats, ...changes } }),
    json: (list: WrittenList) => written[list]?.text ?? JSON.stringify(lists[list], null, 2),
    // `from` is set with the first edit and kept for the later ones. Taken anew each time, it
    // would already contain what changed elsewhere in between, and the older text would then undo
    // that change.
    write: (list: WrittenList, text: string) =>
      texts.change({ [list]: { text, from: written[list]?.from ?? lists[list] } }),
    isWritten: texts.isDirty,
    discardText: texts.discard,
    /** The ship as it is to be saved. */
    read: (): Vessel => {
      // Read on its own because it goes inside `stats`. It also comes first, so a refusal of the
      // components is met before one of the other lists.
      const components = readList('components', shipStatsSchema.shape.components, stats.components)
      return parseOrRefuse(vesselSchema, {
        ...draft,
        stats: { ...stats, components },
        upgrades: readList('upgrades', shipConfigSchema.shape.upgrades, upgrades),
        repairMaterials: readList('repairMaterials', shipConfigSchema.shape.repairMaterials, repairMaterials),
      })
    },
    before: stored ? edit.base : null,
    isDirty: edit.isDirty || texts.isDirty,
    isBroughtBack: edit.isBroughtBack || texts.isBroughtBack,
    // The written text is part of the saved ship by now. Left standing, it would go on covering
    // the list it was made into.
    settle: () => {
      edit.settle()
      texts.discard()
    },
    discard: () => {
      edit.discard()
      texts.discard()
    },
  }
}

/** Whoever changes a ship's speed and a storm that breaks its mast write to the same stat block. */
function mergedVessel(base: Vessel, mine: Vessel, theirs: Vessel, prefer?: 'mine' | 'theirs'): Vessel | undefined {
  // The stats are merged on their own first, and the result is then put into all three versions,
  // so the second merge finds no difference there. Speed changed by one side and components by the
  // other therefore don't clash. If the stats do clash, the result is undefined.
  const stats = mergeUnlessClashing(base.stats, mine.stats, theirs.stats, prefer)
  return stats && mergeUnlessClashing({ ...base, stats }, { ...mine, stats }, { ...theirs, stats }, prefer)
}

/**
 * A new ship starts docked but at no facility, with nothing installed and all sums at 0. The rest
 * comes from the default configuration.
 */
function newVessel(propertyId: string): Vessel {
  return {
    ...defaultShipConfig(),
    propertyId,
    mode: 'docked',
    facilityId: null,
    installed: [],
    arrearsCopper: 0,
    expenseRemainder: 0,
    dmNotes: '',
  }
}
