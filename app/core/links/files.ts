import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import type { AttachmentRecord, ZipAnswer } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'
import { apiBase, appOS } from '../environment.ts'
import { user } from '../session/user.ts'
import { ajax, serverAddress } from '../requests/ajax.ts'

type StoredFile = Pick<AttachmentRecord, 'ID' | 'fileName' | 'hash' | 'title' | 'mimeType' | 'role' | 'meta'>

const isAbsolute = (address: string) => /^(https?:)?\/\//i.test(address)
const isOnOurServer = (address: string) => !isAbsolute(address) || address.startsWith(apiBase)

const addParameter = (address: string, parameter: string) =>
  parameter ? `${address}${address.includes('?') ? '&' : '?'}${parameter}` : address

/** Parses an absolute web address. Returns undefined for any other text. */
export function parseWebAddress(text: string, base?: string): URL | undefined {
  try {
    const url = new URL(text, base)
    return /^https?:$/.test(url.protocol) ? url : undefined
  } catch {
    return undefined
  }
}

/**
 * Decodes a part of a URL. In text that users have typed, a "%" may be a plain character: then the text is returned
 * unchanged.
 */
export function decodeUrlText(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/**
 * Returns the full address of a file that a stored text refers to by its path. In older texts, the path begins with the
 * folder of a build.
 */
export function addBaseUrl(address: string): string {
  const isPath = address.startsWith('/') && !isAbsolute(address)
  return isPath ? serverAddress(address.replace(/^\/dist\/builds\/\d+\//, '/')) : address
}

export const removeBaseUrl = (address: string) =>
  address.startsWith(apiBase) ? `/${address.slice(apiBase.length)}` : address

/** The user's access key for files. It allows nothing else, since it is part of addresses that others may see. */
export const fileToken = () => user.get()?.fileToken ?? ''

/** Returns the parameters that give access to a stored file. Addresses on other servers get none. */
export function getFileValidationParams({ ID, hash }: Pick<StoredFile, 'ID' | 'hash'>, address: string): string {
  if (!hash || !isOnOurServer(address)) return ''
  return new URLSearchParams({ h: hash, i: String(ID), SI: fileToken() }).toString()
}

/** Returns the address of a stored file without the parameters that give one user access to it. */
function removeValidationParams(address: string): string {
  if (!isOnOurServer(address) || !address.includes('uploads/')) return address
  const [path = '', ...rest] = address.split('?')
  const parameters = rest.join('?').split('&')
  const otherParameters = parameters.filter(parameter => parameter && !/^(h|i|SI)=/.test(parameter))
  return addParameter(path, otherParameters.join('&'))
}

/**
 * Returns the address of the original file, even if the given one is that of a resized image. The access parameters
 * stay.
 */
function originalAddress(address: string): string {
  // The file is the last parameter of a resized image: "fitImage.php?width=100&file=uploads/1.jpg&h=...".
  const [, resizedFile] = /fitImage\.php\?(?:.*&)?file=(.*)$/.exec(address) ?? []
  if (!resizedFile) return removeBaseUrl(address)
  return `/${resizedFile.replace(/^\//, '').replace('&', '?')}`
}

/** Returns the address as texts store it: that of the original file, without access parameters. */
export const storedAddress = (address: string) => removeValidationParams(originalAddress(address))

/** Whether the address is that of an uploaded file. Such a file can only be opened with access parameters. */
export const isStoredFile = (address: string) => storedAddress(address).startsWith('/uploads/')

/** Downloads a file, with the access parameters in its address. */
export async function fetchFile(address: string, name: string): Promise<File> {
  const response = await fetch(addBaseUrl(originalAddress(address)))
  if (!response.ok) throw new Error(`The file could not be read: ${response.status}`)
  const content = await response.blob()
  return new File([content], name, { type: content.type })
}

/** Returns the address with the parameters that give the current user access to the file. */
const withAccess = (file: StoredFile, address: string) => {
  const plainAddress = removeValidationParams(address)
  return addParameter(plainAddress, getFileValidationParams(file, plainAddress))
}

/**
 * Returns the URL at which a browser opens the file. PDF files and images are displayed, unless `allowDownload` is set.
 */
export function getFileLink(file: StoredFile, allowDownload = false): string {
  const [path = '', query = ''] = file.fileName.split('?')
  const nameStart = path.lastIndexOf('/') + 1
  const encodedPath = path.slice(0, nameStart) + encodeURIComponent(path.slice(nameStart))
  const address = isAbsolute(path) ? path : serverAddress(encodedPath)

  const canBeDisplayed = file.mimeType === 'application/pdf' || file.mimeType.startsWith('image/')
  const parameters = query ? [query] : []
  if (canBeDisplayed && !allowDownload) parameters.push('noDownload')
  if (file.title) parameters.push(`title=${encodeURIComponent(file.title)}`)
  return withAccess(file, addParameter(address, parameters.join('&')))
}

/**
 * Returns the address of a file in a text, with the parameters that give the current user access to it. `files` are the
 * files of the entry.
 */
export function withFileAccess(address: string, files: StoredFile[]): string {
  const file = files.find(({ fileName, meta }) => {
    const paths = [fileName, meta?.mp4, meta?.preview]
    return paths.some(path => path && address.includes(path))
  })
  if (!file) return address

  const isDocument = file.role === 'attachement' && file.title
  if (!isDocument) return withAccess(file, address)
  let documentAddress = address
  if (!documentAddress.includes('noDownload')) documentAddress = addParameter(documentAddress, 'noDownload')
  if (!documentAddress.includes('title=')) {
    documentAddress = addParameter(documentAddress, `title=${encodeURIComponent(file.title)}`)
  }
  return withAccess(file, documentAddress)
}

/** Downloads a file by opening its address in the system's browser. */
export const download = (address: string) => openInSystemBrowser(isAbsolute(address) ? address : serverAddress(address))

/**
 * Starts a download some time after the tap. Browsers would block a new window that opens so late, but not a download
 * within the page.
 */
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
  const response = await ajax('attachements/zipped').post<ZipAnswer>({ attachements })
  downloadZip(response)
}

/** Downloads the archive that the server has prepared. */
export function downloadZip(response: ZipAnswer) {
  downloadLater(serverAddress(`uploads/zip/${encodeURIComponent(response.requestID)}.zip`))
}
