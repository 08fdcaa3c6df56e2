import type { ComponentPropsWithRef } from 'react'

interface FormProps extends Omit<ComponentPropsWithRef<'form'>, 'onSubmit'> {
  onSend: (form: HTMLFormElement) => unknown
}

/** A form that stays on its page when it is sent: browsers would load another one. */
export function Form({ onSend, ...rest }: FormProps) {
  return (
    <form
      {...rest}
      onSubmit={(event) => {
        event.preventDefault()
        // What is sent in a dialog also reaches the form that opened it.
        if (event.target === event.currentTarget) void onSend(event.currentTarget)
      }}
    />
  )
}
