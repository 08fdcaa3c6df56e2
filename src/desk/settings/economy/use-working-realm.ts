import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import { normalizeRealm, realmDefaults } from '#model/rules/prices/realm-conditions.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { useChanged } from '#platform/use-changed.ts'

export interface WorkingRealm {
  /** The stored realm, with what was moved and isn't saved yet. */
  realm: RealmConditions
  isSaved: boolean
  /** Moves a value without saving it, as a slider does under the finger. */
  slide: (change: Partial<RealmConditions>) => void
  /** Moves a value and saves all of them; open shops follow where the device wants that. */
  commit: (change: Partial<RealmConditions>) => void
  repriceNow: () => void
  /** Forgets what isn't saved. */
  drop: () => void
}

/** The realm's conditions while somebody sets them. */
export function useWorkingRealm(): WorkingRealm {
  const { setRealm } = useLedgerActions()
  const { prefs } = usePreferences()
  const stored = useLedgerValue((table) => normalizeRealm(table.realm)) ?? realmDefaults
  const [moved, setMoved] = useState<Partial<RealmConditions>>({})
  /** What was sent last and isn't answered yet. */
  const [sent, setSent] = useState<RealmConditions>()
  // What somebody else saved replaces what was only moved. An own save leaves what was moved since.
  if (useChanged(stored) && !sent) setMoved({})

  const realm = { ...stored, ...moved }
  const save = async (next: RealmConditions, reprice: boolean) => {
    setSent(next)
    const isSaved = await setRealm(next, { reprice })
    setSent((last) => (last === next ? undefined : last))
    if (isSaved) setMoved((now) => differing(now, next))
  }
  return {
    realm,
    isSaved: sameCanonical(realm, stored),
    slide: (change) => setMoved((now) => ({ ...now, ...change })),
    commit: (change) => {
      setMoved((now) => ({ ...now, ...change }))
      const next = { ...realm, ...change }
      // A slider that is let go tells so twice, and one that is only passed by on the way tells so too.
      if (!sameCanonical(next, sent ?? stored)) void save(next, prefs.repriceOnRealm)
    },
    repriceNow: () => void save(realm, true),
    drop: () => setMoved({}),
  }
}

function differing(moved: Partial<RealmConditions>, saved: RealmConditions): Partial<RealmConditions> {
  return Object.fromEntries(
    Object.entries(moved).filter(([field, value]) => saved[field as keyof RealmConditions] !== value),
  )
}
