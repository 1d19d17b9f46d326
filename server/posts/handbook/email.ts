import type { SendArticleRequest } from '../../../api/posts/articles.ts'
import type { Answer } from '../../../api/common.ts'
import { isEmailAddress } from '../../../api/account/emailAddress.ts'
import type { FastifyInstance } from 'fastify'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { sessionOf } from '../../core/org/access.ts'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { escapeHtml } from '../../core/requests/pages.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { enforceMailLimit } from '../../core/sending/mailLimit.ts'
import type { Mail } from '../../core/sending/mail.ts'
import { textsForRequest, type Texts } from '../../core/texts.ts'
import { fileFolder, findPool, type AttachmentRow } from '../../entries/files/attachments.ts'
import { filesDir } from '../../entries/files/storedFile.ts'
import { plainLines } from '../../entries/richText.ts'
import { pages } from './import/importedPictures.ts'
import { requireArticleRight } from './openArticle.ts'
import { articleRef, partOf, textOf, versionRow } from './rows.ts'

type EncodedFile = NonNullable<Mail['attachments']>[number]

/** Maximum size of all attachments in bytes. Many mail servers reject larger emails, since encoding adds a third. */
const maxBytes = 10_000_000

/**
 * Replaces the pictures in a text with the attached ones. Pictures that aren't attached are left out: they can't be
 * loaded without signing in.
 */
const withPictures = (html: string, attachedFiles: Set<string | undefined>) =>
  html.replace(/<img[^>]*uploads\/(?:f\/([\w.-]+))?[^>]*>/g, (_tag, file?: string) =>
    attachedFiles.has(file) ? `<img src="cid:${file}" alt="" style="max-width: 100%">` : '',
  )

function requireAddresses(addresses: string[], { t }: Texts) {
  const invalidAddress = addresses.find(address => !isEmailAddress(address) || /[,;<>"\r\n]/.test(address))
  if (invalidAddress === undefined) return
  throw new HttpError(400, t('%address isn’t a valid e-mail address.', 'handbook', { '%address': invalidAddress }))
}

async function encodeFile(dataDir: string, { title, mimeType, file }: AttachmentRow, { t }: Texts) {
  if (!file) {
    throw new HttpError(400, t('%title is a link, and can’t be sent as a file', 'handbook', { '%title': title }))
  }
  const content = await readFile(join(filesDir(dataDir), file), 'base64')
  return {
    filename: title,
    contentType: mimeType || 'application/octet-stream',
    content,
    encoding: 'base64' as const,
  }
}

/** Returns the size of files in bytes. Four characters of their Base64 content stand for three bytes. */
const sizeOf = (files: EncodedFile[]) => files.reduce((sum, { content }) => sum + content.length * 0.75, 0)

/** Returns the files that the user has selected. Throws if one doesn't exist, or if they are too large together. */
async function encodeSelectedFiles(
  { db, settings }: FastifyInstance,
  poolID: number,
  selectedIDs: number[],
  texts: Texts,
): Promise<EncodedFile[]> {
  const files = db.all<AttachmentRow>(
    'SELECT * FROM attachments WHERE poolID = ? AND ID IN (SELECT value FROM json_each(?))',
    poolID,
    JSON.stringify(selectedIDs),
  )
  if (files.length < new Set(selectedIDs).size) throw new HttpError(404, 'This no longer exists.')
  const encodedFiles: EncodedFile[] = []
  for (const file of files) {
    encodedFiles.push(await encodeFile(settings.dataDir, file, texts))
    if (sizeOf(encodedFiles) > maxBytes) throw new HttpError(413, 'These files are too large for an e-mail')
  }
  return encodedFiles
}

/** Returns the pictures in the text, as far as there is space for them besides the selected files. */
async function encodePictures(
  { db, settings }: FastifyInstance,
  poolID: number,
  html: string,
  selectedFiles: EncodedFile[],
  texts: Texts,
): Promise<EncodedFile[]> {
  const images = db.all<AttachmentRow>(
    "SELECT * FROM attachments WHERE poolID = ? AND file IS NOT NULL AND mimeType LIKE 'image/%'",
    poolID,
  )
  const pictures: EncodedFile[] = []
  for (const image of images) {
    const isShown = html.includes(`${fileFolder}${image.file}`)
    if (!isShown) continue
    // The HTML refers to an attached picture by its `cid`.
    const picture = { ...(await encodeFile(settings.dataDir, image, texts)), cid: image.file! }
    const hasSpace = sizeOf([...selectedFiles, ...pictures, picture]) <= maxBytes
    if (hasSpace) pictures.push(picture)
  }
  return pictures
}

/** Route that sends the published version of an article to any email addresses. */
export function articleEmailRoutes(app: FastifyInstance) {
  const { db } = app
  const form = objectSchema<SendArticleRequest>({
    articleID: idSchema,
    title: stringSchema(250, 1),
    text: stringSchema(20_000),
    emailAddresses: { type: 'array', items: stringSchema(250, 1), minItems: 1, maxItems: 20 },
    attachements: { type: 'array', items: idSchema, maxItems: 50 },
  })

  app.post('/article/sendAsEmail', { schema: { body: form } }, async (request): Promise<Answer> => {
    const { body } = request
    const { userID } = sessionOf(request)
    const texts = textsForRequest(request)
    const article = requireArticleRight(request, body.articleID, 'extract')
    if (!article.isPublished) throw new HttpError(400, 'This article is waiting for approval')
    requireAddresses(body.emailAddresses, texts)

    const version = versionRow(db, article.currentID)!
    const poolID = findPool(db, articleRef(article), partOf(version))?.ID ?? 0
    const selectedFiles = await encodeSelectedFiles(app, poolID, body.attachements.map(Number), texts)
    const sender = db.get<{ name: string; place: string }>(
      'SELECT users.name, quorls.name AS place FROM users, quorls WHERE users.ID = ? AND quorls.ID = ?',
      userID,
      article.quorlID,
    )!
    const signature = `${sender.name}, ${sender.place}`
    const message = body.text.trim()
    const content = await pages.withWholeLinks(textOf(db, version), publicBaseUrl(app))
    const pictures = await encodePictures(app, poolID, content, selectedFiles, texts)
    const contentWithPictures = withPictures(content, new Set(pictures.map(({ cid }) => cid)))
    const mail = {
      subject: body.title,
      text: [message, signature, version.title, plainLines(content)].filter(Boolean).join('\n\n'),
      html: `<p style="white-space: pre-line">${escapeHtml(message)}</p><p>${escapeHtml(signature)}</p><hr>
          <h1>${escapeHtml(version.title)}</h1>${contentWithPictures}`,
      attachments: [...selectedFiles, ...pictures],
    }
    const addresses = new Set(body.emailAddresses.map(address => address.trim()))
    enforceMailLimit(db, userID, addresses.size)
    for (const to of addresses) await app.sendMail({ to, ...mail })
    return { success: true }
  })
}
