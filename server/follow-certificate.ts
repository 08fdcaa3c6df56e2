import type { Server } from 'node:https'
import { type Certificate, readCertificate } from './settings.ts'

/**
 * Takes over a renewed certificate while the server runs. What is connected already stays so. The files may be written one
 * after the other, or others be put in their place: until both fit, the server keeps what it has.
 */
export function followCertificate(server: Server, certificate: Certificate, betweenLooks = 60_000): void {
  let told = ''
  const look = () => {
    try {
      const { cert, key } = readCertificate(certificate.files)
      told = ''
      if (cert.equals(certificate.cert) && key.equals(certificate.key)) return
      server.setSecureContext({ cert, key })
      Object.assign(certificate, { cert, key })
      console.log('The renewed certificate is in use.')
    } catch (error) {
      const { message } = error as Error
      if (message !== told) console.error(`${message} The server goes on with the certificate that it has.`)
      told = message
    }
  }
  const looks = setInterval(look, betweenLooks).unref()
  server.once('close', () => clearInterval(looks))
}
