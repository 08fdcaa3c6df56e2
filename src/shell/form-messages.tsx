import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface FormMessagesProps {
  error: string
  /** What is there to tell, or how an action went whose form is gone. */
  notice: string | ToldOutcome | undefined
}

/** What came of a form, beneath it. */
export function FormMessages({ error, notice }: FormMessagesProps) {
  const followed = useOutcomeText(typeof notice === 'object' ? notice : undefined)
  const text = typeof notice === 'string' ? notice : followed
  return (
    <>
      <ErrorLine>{error}</ErrorLine>
      {text && (
        <p role="status" className="small hint">
          {text}
        </p>
      )}
    </>
  )
}
