import { type FormEvent, type InputHTMLAttributes, useState } from 'react'
import { accountRequest, humanCheckedAccountRequest } from '#rooms/account-service/account-request.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import type { Account } from './use-account.ts'

type Mode = 'signin' | 'signup' | 'recover'

const texts: Record<Mode, { heading: string; submit: string }> = {
  signin: { heading: 'Good to see you again', submit: 'Sign in' },
  signup: { heading: 'A home for your adventures', submit: 'Create account' },
  recover: { heading: 'Recover your account', submit: 'Reset password' },
}

interface SignInCardProps {
  account: Account
  email: string
  onEmail: (email: string) => void
  /** A new recovery key, to be shown once. */
  onKey: (key: string) => void
}

export function SignInCard({ account, email, onEmail, onKey }: SignInCardProps) {
  const { busy, error, run } = account
  const [mode, setMode] = useState<Mode>('signin')
  const [name, setName] = useState('')
  const [password, setPassword] = useState('')
  const [typedKey, setTypedKey] = useState('')
  const choose = (next: Mode) => {
    setMode(next)
    account.showError('')
  }

  async function recover() {
    const { key } = await humanCheckedAccountRequest('recover', { email, key: typedKey, password })
    onKey(key)
    account.showStatus('Password changed. Save your replacement recovery key, then sign in.')
    setMode('signin')
    setTypedKey('')
    setPassword('')
  }

  async function signIn() {
    if (mode === 'signup') await humanCheckedAccountRequest('auth/sign-up/email', { email, password, name })
    else await humanCheckedAccountRequest('auth/sign-in/email', { email, password })
    setPassword('')
    try {
      if (mode === 'signup') onKey((await accountRequest('recovery-key', {})).key)
    } finally {
      // The account is there, with or without its key.
      await account.reload()
    }
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    void run(mode === 'recover' ? recover : signIn)
  }

  return (
    <section id="account-sign-in" className="grid gap-4">
      <p className="flex gap-4">
        {(['signin', 'signup'] as const).map((choice) => (
          <button key={choice} type="button" aria-pressed={mode === choice} onClick={() => choose(choice)}>
            {texts[choice].submit}
          </button>
        ))}
      </p>
      <h2 className="text-xl">{texts[mode].heading}</h2>
      <form className="grid gap-4" onSubmit={submit}>
        {mode === 'signup' && (
          <Field label="Display name" value={name} onText={setName} maxLength={60} autoComplete="nickname" />
        )}
        <Field label="Email" type="email" value={email} onText={onEmail} maxLength={254} autoComplete="email" />
        {mode === 'recover' && <Field label="Recovery key" value={typedKey} onText={setTypedKey} autoComplete="off" />}
        <Field
          label={mode === 'recover' ? 'New password' : 'Password'}
          type="password"
          value={password}
          onText={setPassword}
          minLength={mode === 'signin' ? 1 : 12}
          maxLength={128}
          autoComplete={mode === 'signin' ? 'current-password' : 'new-password'}
        />
        {mode !== 'signin' && (
          <p>Use at least 12 characters. A password manager can save your password and recovery key.</p>
        )}
        {mode === 'signup' && (
          <p>
            See what an account stores and how to delete it in the <AppLink href="/privacy">privacy policy</AppLink>.
          </p>
        )}
        <button type="submit" disabled={busy} data-mode={mode}>
          {busy ? 'Please wait…' : texts[mode].submit}
        </button>
      </form>
      {error && <p role="alert">{error}</p>}
      <button type="button" onClick={() => choose(mode === 'recover' ? 'signin' : 'recover')}>
        {mode === 'recover' ? 'Back to sign in' : 'Forgot your password? Use a recovery key'}
      </button>
    </section>
  )
}

interface FieldProps extends InputHTMLAttributes<HTMLInputElement> {
  label: string
  onText: (text: string) => void
}

function Field({ label, onText, ...rest }: FieldProps) {
  return (
    <label className="grid gap-1">
      {label}
      <input required className="min-h-11 border px-3" onChange={(event) => onText(event.target.value)} {...rest} />
    </label>
  )
}
