import type { VersionNumber } from '../../../api/posts/articles.ts'
import type { Id } from '../../../api/common.ts'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import { namesOf } from '../../core/org/names.ts'
import type { PdfPart } from '../../core/documents/pdf.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { poolsOf } from '../../entries/files/attachments.ts'
import { picturesIn, printedFiles } from '../../entries/files/printedFiles.ts'
import type { PdfReport } from '../../entries/reports/report.ts'
import { categoryPath } from './categoryTree.ts'
import { requireArticleRight } from './openArticle.ts'
import { visibleVersions } from './records.ts'
import { articleRef, partOf, reviewersOf, textOf, versionRow } from './rows.ts'
import { hasNumber, versionNumber } from './versions.ts'

/** The PDF of an article. Without a version number, it contains the published version. */
export const articlePdf: PdfReport<{ ID: Id; version?: VersionNumber }> = {
  type: 'articlePDF',
  caption: ({ t }) => t('Article', 'handbook'),
  group: 'article',
  accessedType: 'handbook',
  asked: objectSchema({ ID: idSchema }, { version: versionNumber }),
  async content(reader, { ID, version: number, pdfOption: options }) {
    const { server, session, texts, timezone } = reader
    const { db, settings } = server
    const article = requireArticleRight(reader, ID, 'extract')
    const version = number
      ? visibleVersions(db, article, session.userID).find(hasNumber(number))
      : versionRow(db, article.currentID)
    if (!version) throw new HttpError(404, 'This no longer exists.')
    const { title, createrID, createTime, subversion } = version
    const shownNumber = subversion ? `${version.version}.${subversion}` : version.version
    const approvers = reviewersOf(db, version.ID).map(({ reviewerID }) => reviewerID)
    const names = namesOf(db, { people: [createrID, ...approvers] }, texts, timezone)
    const files = options.attachements
      ? (poolsOf(db, articleRef(article)).get(partOf(version))?.attachements ?? [])
      : []
    const html = textOf(db, version)
    const { pictures, others } = await picturesIn(settings.dataDir, html, files)
    const path = categoryPath(db, article.categoryID).map(({ name }) => name)
    const details = [
      ...(options.version ? [`${texts.t('Version', 'handbook')} ${shownNumber}`] : []),
      names.person(createrID),
      names.time(createTime),
    ]
    const approverNames = new Intl.ListFormat(texts.locale).format(approvers.map(names.person))
    // Print the state of the version, because its number isn't unique: the number of a pending or declined version may
    // later belong to a published one.
    const state = {
      approved: approverNames && texts.t('Approved by %names', 'activity', { '%names': approverNames }),
      pending: texts.t('Waiting for approval', 'handbook'),
      declined: texts.t('Declined', 'handbook'),
    }[version.approval]
    const parts: PdfPart[] = [
      { text: title, style: 'title' },
      ...(options.description ? [{ text: path.join(' › '), style: 'quiet' }] : []),
      { text: [details.join(', '), state].filter(Boolean).join('\n'), style: 'quiet', margin: [0, 0, 0, 10] },
      { html, pictures },
      ...(await printedFiles(settings.dataDir, others, options.picturesPerRow)),
    ]
    return { title, parts: inBatches(parts, 200) }
  },
}
