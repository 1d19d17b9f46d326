import type { VersionNumber } from '../../../api/posts/articles.ts'
import type { Id } from '../../../api/common.ts'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import { createFormatter } from '../../core/org/formatter.ts'
import type { PdfPart } from '../../core/documents/pdf.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import { poolsOf } from '../../entries/files/attachments.ts'
import { picturesIn, printedFiles } from '../../entries/files/printedFiles.ts'
import type { PdfReport } from '../../entries/reports/report.ts'
import { categoryPath } from './categoryTree.ts'
import { requireArticleRight } from './openArticle.ts'
import { visibleVersions } from './records.ts'
import { articleRef, partOf, reviewersOf, textOf, versionRow, type VersionRow } from './rows.ts'
import { hasNumber, versionNumber } from './versions.ts'

/** The PDF of an article. Without a version number, it contains the published version. */
export const articlePdf: PdfReport<{ ID: Id; version?: VersionNumber }> = {
  type: 'articlePDF',
  caption: ({ t }) => t('Article', 'handbook'),
  group: 'article',
  rightModule: 'handbook',
  parameterSchema: objectSchema({ ID: idSchema }, { version: versionNumber }),
  async content(reader, { ID, version: number, pdfOption: options }) {
    const { server, session, texts, timezone } = reader
    const { db, settings } = server
    const article = requireArticleRight(reader, ID, 'extract')
    const version = number
      ? visibleVersions(db, article, session.userID).find(hasNumber(number))
      : versionRow(db, article.currentID)
    if (!version) throw new HttpError(404, 'This no longer exists.')
    const { title, createrID, createTime } = version
    const approvers = reviewersOf(db, version.ID).map(({ reviewerID }) => reviewerID)
    const formatter = createFormatter(db, { people: [createrID, ...approvers] }, texts, timezone)
    const files = options.attachements ? poolsOf(db, articleRef(article)).get(partOf(version))?.attachements : undefined
    const html = textOf(db, version)
    const { pictures, otherFiles } = await picturesIn(settings.dataDir, html, files ?? [])

    const parts: PdfPart[] = [{ text: title, style: 'title' }]
    if (options.description) {
      const path = categoryPath(db, article.categoryID).map(({ name }) => name)
      parts.push({ text: path.join(' › '), style: 'quiet' })
    }
    const origin = [formatter.person(createrID), formatter.time(createTime)]
    if (options.version) origin.unshift(`${texts.t('Version', 'handbook')} ${printedNumber(version)}`)
    const state = printedState(version, approvers.map(formatter.person), texts)
    const details = [origin.join(', '), state].filter(Boolean).join('\n')
    parts.push(
      { text: details, style: 'quiet', margin: [0, 0, 0, 10] },
      { html, pictures },
      ...(await printedFiles(settings.dataDir, otherFiles, options.picturesPerRow)),
    )
    return { title, parts: inBatches(parts, 200) }
  },
}

/** Returns "2.1", or "2" instead of "2.0". */
const printedNumber = ({ version, subversion }: VersionRow) => (subversion ? `${version}.${subversion}` : `${version}`)

/**
 * Returns whether a version is approved, and by whom. It is printed because the number of a version isn't unique: that
 * of a pending or declined version may later belong to a published one.
 */
function printedState({ approval }: VersionRow, approverNames: string[], { t, locale }: Texts): string {
  switch (approval) {
    case 'pending':
      return t('Waiting for approval', 'handbook')
    case 'declined':
      return t('Declined', 'handbook')
    case 'approved': {
      const names = new Intl.ListFormat(locale).format(approverNames)
      return names && t('Approved by %names', 'activity', { '%names': names })
    }
  }
}
