import { askConfirm } from '#platform/dialogs.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { ClashChoice } from './clash-choice.tsx'
import type { Draft } from './use-draft.ts'

export type NoticedDraft = Pick<Draft<object>, 'isClashing' | 'isBroughtBack' | 'decide' | 'discard'> & {
  wasSent?: boolean
}
/** What a form for one command needs to know of a draft. */
export type SentDraft = NoticedDraft & { isDirty: boolean; settle: () => void }

interface DraftNoticeProps {
  of: NoticedDraft
  /** Says what changed elsewhere, too, and that nothing was saved. */
  clash?: string | undefined
}

/** What there is to say of a form's draft: that it comes from an earlier page, or that somebody else changed the same. */
export function DraftNotice({ of: edit, clash = sameChanged }: DraftNoticeProps) {
  return (
    <>
      {edit.isBroughtBack && <BroughtBack wasSent={edit.wasSent} onDiscard={edit.discard} />}
      {edit.isClashing && <ClashChoice text={clash} onDecide={edit.decide} />}
    </>
  )
}

const sameChanged = 'The same was changed elsewhere, too. Nothing was saved.'

/** Stands by what an earlier page left unsaved. */
export function BroughtBack({ wasSent, onDiscard }: { wasSent?: boolean | undefined; onDiscard: () => void }) {
  const discard = async () => {
    if (await askConfirm({ title: 'Discard what you wrote?', tone: 'discard' })) onDiscard()
  }
  return (
    <p role="status" className="small hint col-span-full basis-full">
      {wasSent
        ? 'You wrote this earlier, and may have sent it already. Look whether it arrived before you send it again.'
        : 'You wrote this earlier, and it isn’t saved yet.'}{' '}
      <LinkButton onClick={() => void discard()}>Discard</LinkButton>
    </p>
  )
}
