import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import type { AttachmentRecord, ZipAnswer } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'
import { apiBase, appOS } from '../environment.ts'
import { user } from '../session/user.ts'
import { ajax, serverAddress } from '../requests/ajax.ts'

type StoredFile = Pick<AttachmentRecord, 'ID' | 'fileName' | 'hash' | 'title' | 'mimeType' | 'role' | 'meta'>

const isAbsolute = (address: string) => /^(https?:)?\/\//i.test(address)
const isOwn = (address: string) => !isAbsolute(address) || address.startsWith(apiBase)

const add = (address: string, parameter: string) =>
  parameter ? `${address}${address.includes('?') ? '&' : '?'}${parameter}` : address

/** An absolute web address, or nothing when the text is none. */
export function readWebAddress(text: string, base?: string): URL | undefined {
  try {
    const url = new URL(text, base)
    return /^https?:$/.test(url.protocol) ? url : undefined
  } catch {
    return undefined
  }
}

/** In what people have written, a "%" may stand for itself. */
export function readEncoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Stored texts name the server's files by their path, in former ones with the folder of a build before it. */
export const addBaseUrl = (address: string) =>
  isAbsolute(address) || !address.startsWith('/')
    ? address
    : serverAddress(address.replace(/^\/dist\/builds\/\d+\//, '/'))

export const removeBaseUrl = (address: string) =>
  address.startsWith(apiBase) ? `/${address.slice(apiBase.length)}` : address

/** Opens files, and nothing else: it stands in addresses, where others may see it. */
export const fileToken = () => user.get()?.fileToken ?? ''

/** Proves to the server that the file may be opened. Other servers are told nothing. */
export function getFileValidationParams({ ID, hash }: Pick<StoredFile, 'ID' | 'hash'>, address: string): string {
  if (!hash || !isOwn(address)) return ''
  return new URLSearchParams({ h: hash, i: String(ID), SI: fileToken() }).toString()
}

/** The address of a stored file as it may be kept: without what opens it for one person. */
function removeValidationParams(address: string): string {
  if (!isOwn(address) || !address.includes('uploads/')) return address
  const [path = '', ...rest] = address.split('?')
  const kept = rest
    .join('?')
    .split('&')
    .filter(one => one && !/^(h|i|SI)=/.test(one))
  return add(path, kept.join('&'))
}

/** The address of a file itself, from one that was made to show it to somebody: with the key that opens it for her. */
function openedAddress(address: string): string {
  const [, fitted] = /fitImage\.php\?(?:.*&)?file=(.*)$/.exec(address) ?? []
  return fitted ? `/${fitted.replace(/^\//, '').replace('&', '?')}` : removeBaseUrl(address)
}

/** The same as texts keep it. */
export const storedAddress = (address: string) => removeValidationParams(openedAddress(address))

/** A file of an entry: from elsewhere only its own address opens it, for whoever has the key. */
export const isStoredFile = (address: string) => storedAddress(address).startsWith('/uploads/')

/** By the key in its address. */
export async function fetchFile(address: string, name: string): Promise<File> {
  const reply = await fetch(addBaseUrl(openedAddress(address)))
  if (!reply.ok) throw new Error(`The file could not be read: ${reply.status}`)
  const content = await reply.blob()
  return new File([content], name, { type: content.type })
}

const validate = (file: StoredFile, address: string) => {
  const plain = removeValidationParams(address)
  return add(plain, getFileValidationParams(file, plain))
}

/** The address under which a browser opens the file. PDF files and pictures are shown, unless a download is wanted. */
export function getFileLink(file: StoredFile, allowDownload = false): string {
  const [path = '', query = ''] = file.fileName.split('?')
  const at = path.lastIndexOf('/') + 1
  const isShown = !allowDownload && (file.mimeType === 'application/pdf' || file.mimeType.startsWith('image/'))
  const address = isAbsolute(path) ? path : serverAddress(path.slice(0, at) + encodeURIComponent(path.slice(at)))
  const parameters = [query, isShown ? 'noDownload' : '', file.title && `title=${encodeURIComponent(file.title)}`]
  return validate(file, add(address, parameters.filter(Boolean).join('&')))
}

/** An address that stands in a text, opened for whoever reads it now by the entry's own files. */
export function openAddress(address: string, files: StoredFile[]): string {
  const file = files.find(({ fileName, meta }) =>
    [fileName, meta?.mp4, meta?.preview].some(path => path && address.includes(path)),
  )
  if (!file) return address
  const isDocument = file.role === 'attachement' && file.title
  const shown = isDocument && !address.includes('noDownload') ? add(address, 'noDownload') : address
  const named = isDocument && !shown.includes('title=') ? add(shown, `title=${encodeURIComponent(file.title)}`) : shown
  return validate(file, named)
}

/** Opens a file outside of the app. */
export const download = (address: string) => openInSystemBrowser(isAbsolute(address) ? address : serverAddress(address))

/** Browsers hold back a window that opens long after the tap, but not a download within the page. */
function downloadLater(address: string) {
  if (appOS !== 'browserapp') return openInSystemBrowser(address)
  const frame = document.createElement('iframe')
  frame.hidden = true
  frame.src = address
  document.body.append(frame)
  setTimeout(() => frame.remove(), 60_000)
}

/** Downloads several files as one archive. */
export async function prepareZip(attachements: Id[]): Promise<void> {
  const answer = await ajax('attachements/zipped').post<ZipAnswer>({ attachements })
  downloadZip(answer)
}

/** The archive that the server keeps ready for this answer. */
export function downloadZip(answer: ZipAnswer) {
  downloadLater(serverAddress(`uploads/zip/${encodeURIComponent(answer.requestID)}.zip`))
}
