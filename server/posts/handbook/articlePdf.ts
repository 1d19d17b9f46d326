import type { VersionNumber } from '../../../api/posts/articles.ts'
import type { Id } from '../../../api/common.ts'
import { inPieces } from '../../core/aside/aside.ts'
import { namesOf } from '../../core/house/names.ts'
import type { PdfPart } from '../../core/paper/pdf.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record } from '../../core/requests/schemas.ts'
import { poolsOf } from '../../entries/files/attachments.ts'
import { picturesIn, printedFiles } from '../../entries/files/printedFiles.ts'
import type { PaperReport } from '../../entries/reports/report.ts'
import { categoryPath } from './categoryTree.ts'
import { openWithRight } from './openArticle.ts'
import { visibleVersions } from './records.ts'
import { articlePlace, partOf, reviewersOf, textOf, versionRow } from './rows.ts'
import { hasNumber, versionNumber } from './versions.ts'

/** An article on paper: as it is in force, or another version by its number. */
export const articlePdf: PaperReport<{ ID: Id; version?: VersionNumber }> = {
  type: 'articlePDF',
  caption: ({ t }) => t('Article', 'handbook'),
  group: 'article',
  accessedType: 'handbook',
  asked: record({ ID: id }, { version: versionNumber }),
  async paper(reader, { ID, version: number, pdfOption: options }) {
    const { server, session, texts, timezone } = reader
    const { db, settings } = server
    const article = openWithRight(reader, ID, 'extract')
    const version = number
      ? visibleVersions(db, article, session.userID).find(hasNumber(number))
      : versionRow(db, article.currentID)
    if (!version) throw new Refusal(404, 'This no longer exists.')
    const { title, createrID, createTime, subversion } = version
    const shownNumber = subversion ? `${version.version}.${subversion}` : version.version
    const approvers = reviewersOf(db, version.ID).map(({ reviewerID }) => reviewerID)
    const names = namesOf(db, { people: [createrID, ...approvers] }, texts, timezone)
    const files = options.attachements
      ? (poolsOf(db, articlePlace(article)).get(partOf(version))?.attachements ?? [])
      : []
    const html = textOf(db, version)
    const { pictures, others } = await picturesIn(settings.dataDir, html, files)
    const path = categoryPath(db, article.categoryID).map(({ name }) => name)
    const written = [
      ...(options.version ? [`${texts.t('Version', 'handbook')} ${shownNumber}`] : []),
      names.person(createrID),
      names.time(createTime),
    ]
    const listed = new Intl.ListFormat(texts.locale).format(approvers.map(names.person))
    // Another one may come into force under the number of what waits or was declined.
    const state = {
      approved: listed && texts.t('Approved by %names', 'activity', { '%names': listed }),
      pending: texts.t('Waiting for approval', 'handbook'),
      declined: texts.t('Declined', 'handbook'),
    }[version.approval]
    const parts: PdfPart[] = [
      { text: title, style: 'title' },
      ...(options.description ? [{ text: path.join(' › '), style: 'quiet' }] : []),
      { text: [written.join(', '), state].filter(Boolean).join('\n'), style: 'quiet', margin: [0, 0, 0, 10] },
      { html, pictures },
      ...(await printedFiles(settings.dataDir, others, options.picturesPerRow)),
    ]
    return { title, parts: inPieces(parts, 200) }
  },
}
