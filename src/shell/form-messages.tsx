import { ErrorLine } from '#ui/messages/error-line.tsx'

/** What came of a form, beneath it. */
export function FormMessages({ error, notice }: { error: string; notice: string }) {
  return (
    <>
      <ErrorLine>{error}</ErrorLine>
      {notice && (
        <p role="status" className="small hint">
          {notice}
        </p>
      )}
    </>
  )
}
