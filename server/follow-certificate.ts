import type { Server } from 'node:https'
import { endWarning } from './reach.ts'
import { type Certificate, readCertificate } from './settings.ts'

/**
 * Takes over a renewed certificate while the server runs. What is connected already stays so. The files may be written one
 * after the other, or others be put in their place: until both fit, the server keeps what it has.
 */
export function followCertificate(server: Server, certificate: Certificate, betweenLooks = 60_000): void {
  // Whoever started the server was told already.
  let told = endWarning(certificate)
  const tell = (fault: string | undefined) => {
    if (fault && fault !== told) console.error(fault)
    told = fault
  }
  const look = () => {
    try {
      const { cert, key } = readCertificate(certificate.files)
      if (!cert.equals(certificate.cert) || !key.equals(certificate.key)) {
        server.setSecureContext({ cert, key })
        Object.assign(certificate, { cert, key })
        console.log('The renewed certificate is in use.')
      }
      tell(endWarning(certificate))
    } catch (error) {
      tell(`${(error as Error).message} The server goes on with the certificate that it has.`)
    }
  }
  const looks = setInterval(look, betweenLooks).unref()
  server.once('close', () => clearInterval(looks))
}
