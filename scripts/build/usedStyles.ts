import { globSync, readFileSync } from 'node:fs'
import { basename, dirname, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Root } from 'postcss'

const root = fileURLToPath(new URL('../..', import.meta.url))
const filesIn = (pattern: string) => globSync(pattern, { cwd: root }).map(file => resolve(root, file))
const read = (file: string) => readFileSync(file, 'utf8')

/** Returns the class that a component renders: "q-linear-progress" for "QLinearProgress.js". */
const classOf = (file: string) =>
  basename(file, '.js')
    .replace(/(?!^)[A-Z]/g, '-$&')
    .toLowerCase()

/** Utility classes for colours, spacing and columns. If they are used, the code contains their full name. */
const utilityClass =
  /^((text|bg)-[a-z-]+-\d+|q-([pm][atrblxy]|(col-)?gutter(-[xy])?)-\w+|(col|offset|order)-(xs|sm|md|lg|xl)\b.*)$/

/**
 * Returns a function that checks whether a CSS class is unused. It knows the classes of components that neither the app
 * nor its components use, and utility classes.
 */
function findUnused(): (name: string) => boolean {
  const appCode = filesIn('app/**/*.{vue,ts}').map(read)
  const imports = appCode.flatMap(text => [...text.matchAll(/import (?:type )?\{([^}]*)\} from 'quasar'/g)])
  const importedNames = new Set(imports.flatMap(([, names]) => names!.match(/\w+/g) ?? []))
  const components = filesIn('node_modules/quasar/src/components/**/Q*.js')
  const usedFiles = new Set(components.filter(file => importedNames.has(basename(file, '.js'))))
  // Components use others. The loop also visits the files that it adds to the set.
  for (const file of usedFiles) {
    for (const [, path] of read(file).matchAll(/from '(\.[^']+\.js)'/g)) usedFiles.add(resolve(dirname(file), path!))
  }
  const code = [...appCode, ...[...usedFiles].map(read)].join('\n')
  const unusedComponents = new Set(components.filter(file => !usedFiles.has(file)).map(classOf))
  return name => {
    // The class "q-item__label--header" belongs to the component "q-item".
    const component = name.split(/__|--/)[0]!
    if (unusedComponents.has(component)) return !code.includes(component)
    return utilityClass.test(name) && !code.includes(name.replace(/^(text|bg)-/, ''))
  }
}

/**
 * Quasar has one style sheet for everything that it can do, and each start has to parse it. This removes the styles
 * that the app doesn't use.
 */
export const usedStyles = {
  postcssPlugin: 'used-styles',
  Once(sheet: Root) {
    if (!sheet.source?.input.file?.endsWith('quasar.css')) return
    const isUnused = findUnused()
    function hasOnlyUsedClasses(selector: string): boolean {
      const classNames = selector.replace(/:not\([^)]*\)/g, '').match(/(?<=\.)[a-z][\w-]*/g) ?? []
      return !classNames.some(isUnused)
    }
    sheet.walkRules(rule => {
      const selectors = rule.selectors.filter(hasOnlyUsedClasses)
      if (selectors.length) rule.selectors = selectors
      else rule.remove()
    })
  },
}
