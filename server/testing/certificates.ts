import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** Made for these tests alone, until 2126: nobody trusts them. */
export const clubCertificate = {
  cert: `-----BEGIN CERTIFICATE-----
MIIBnjCCAUSgAwIBAgIUW/TmC/xPuZD+FIr+3K0VRzA4n3UwCgYIKoZIzj0EAwIw
FzEVMBMGA1UEAwwMY2x1Yi5leGFtcGxlMCAXDTI2MTIyOTE2Mjk0MloYDzIxMjYx
MjA1MTYyOTQyWjAXMRUwEwYDVQQDDAxjbHViLmV4YW1wbGUwWTATBgcqhkjOPQIB
BggqhkjOPQMBBwNCAAQgsCyt0XdeWz0VMCpdZoz7N8Rfi+2Kp04SV66kpQYheUUF
TAj+PF0vQEyJh0Kc/EK6KIyaI5udL8su+CrtZSnGo2wwajAdBgNVHQ4EFgQUFWli
h785LdZZtzYKcnNMRRWHE/MwHwYDVR0jBBgwFoAUFWlih785LdZZtzYKcnNMRRWH
E/MwDwYDVR0TAQH/BAUwAwEB/zAXBgNVHREEEDAOggxjbHViLmV4YW1wbGUwCgYI
KoZIzj0EAwIDSAAwRQIhALVTA/o+A7aYrrRol9/S8k4abV1dkJhpCLr/2L08XNTh
AiAiQs1aFDS9bdGzlDfgrVJ5ieO3J3irzaZvVwbjxABEbw==
-----END CERTIFICATE-----`,
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQg65DE8GPeBqUZsRJR
DXjfh8ecDHvA/UGceqnj81gkZO+hRANCAAQgsCyt0XdeWz0VMCpdZoz7N8Rfi+2K
p04SV66kpQYheUUFTAj+PF0vQEyJh0Kc/EK6KIyaI5udL8su+CrtZSnG
-----END PRIVATE KEY-----`,
}

/** For new.example. */
export const renewedCertificate = {
  cert: `-----BEGIN CERTIFICATE-----
MIIBnTCCAUOgAwIBAgIUStPc0KkB8Wq7VY0cGZMuqcIK54cwCgYIKoZIzj0EAwIw
FzEVMBMGA1UEAwwMY2x1Yi5leGFtcGxlMCAXDTI2MTIyOTE2Mjk0MloYDzIxMjYx
MjA1MTYyOTQyWjAXMRUwEwYDVQQDDAxjbHViLmV4YW1wbGUwWTATBgcqhkjOPQIB
BggqhkjOPQMBBwNCAATszMEUZkd2xpwg7eAI4NATFdeqnE4pEEqtfJ43Tp5L2boA
jcD5AWgSDGvk3c23RYNxcqxFTPpWz0hNs+A4VTrqo2swaTAdBgNVHQ4EFgQUnNAQ
Iy/AP/gWSMy/aolBa0DIjbowHwYDVR0jBBgwFoAUnNAQIy/AP/gWSMy/aolBa0DI
jbowDwYDVR0TAQH/BAUwAwEB/zAWBgNVHREEDzANggtuZXcuZXhhbXBsZTAKBggq
hkjOPQQDAgNIADBFAiEAgI3ZTEVxBwevuNIoSgsKvkS7itypTU1meaMKGJiqGeoC
ID9IXts7t2fZtzjyoAqs9cEjoxK+2npyLkutfgcRFEIo
-----END CERTIFICATE-----`,
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgdgmCzN5VslnrFQX4
YOAkZ3HymQGS+Zt3LStAg2PGwJihRANCAATszMEUZkd2xpwg7eAI4NATFdeqnE4p
EEqtfJ43Tp5L2boAjcD5AWgSDGvk3c23RYNxcqxFTPpWz0hNs+A4VTrq
-----END PRIVATE KEY-----`,
}

/** Puts the certificate for club.example into files, for as long as the test runs. */
export function certificateFiles(): { TLS_CERT: string; TLS_KEY: string } {
  const folder = mkdtempSync(join(tmpdir(), 'coinreckoner-tls-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const files = { TLS_CERT: join(folder, 'cert.pem'), TLS_KEY: join(folder, 'key.pem') }
  writeFileSync(files.TLS_CERT, clubCertificate.cert)
  writeFileSync(files.TLS_KEY, clubCertificate.key)
  return files
}
