import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import ts from 'typescript'
import { parse } from 'vue/compiler-sfc'
import { catalogueKey } from './catalogue.mjs'
import { ROOT } from './paths.mjs'

/**
 * A Russian text in the code.
 * @typedef {{ key: string, line: number, translated: boolean }} InterfaceText
 * `translated`: it is written inside a call of `t`.
 */

const RUSSIAN = /[а-яё]/i

/** The code of the window. */
export const WINDOW = ['shared/src', 'src/renderer']
/** The local service and sidecar also send texts that the window shows. */
export const NEIGHBOURS = ['local']
/** So does the host, in its sign-in messages. */
export const HOST = ['src/main']
/** These files contain Russian texts that need no translation. */
const RUSSIAN_ONLY = /\/gallery\/|GalleryPage|InterfaceLanguageGate|formatMonthLabel|\.test\./

/**
 * Returns the Russian texts in all code in these folders, except texts that need no translation.
 * @param {string[]} folders
 * @returns {Generator<InterfaceText & { file: string }>}
 */
export function* textsBelow(folders) {
  for (const file of folders.flatMap((folder) => filesBelow(folder, /\.(ts|vue)$/))) {
    if (RUSSIAN_ONLY.test(file)) continue
    for (const text of interfaceTexts(file, readFileSync(join(ROOT, file), 'utf8'))) yield { ...text, file }
  }
}

/** @param {string} folder @param {RegExp} name */
export function filesBelow(folder, name) {
  const files = readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' })
  return files
    .filter((file) => name.test(file))
    .map((file) => `${folder}/${file}`)
    .sort()
}

/**
 * Returns the Russian texts in a TypeScript module or a component, as catalogue keys.
 * @param {string} file determines whether the code is a module or a component
 * @param {string} code
 * @returns {InterfaceText[]}
 */
export function interfaceTexts(file, code) {
  if (!file.endsWith('.vue')) return textsOfScript(code, 1)
  const { descriptor } = parse(code, { filename: file, sourceMap: false })
  const scripts = [descriptor.script, descriptor.scriptSetup].filter((block) => block !== null)
  return [
    ...scripts.flatMap((block) => textsOfScript(block.content, block.loc.start.line)),
    ...expressionsOf(descriptor.template?.ast).flatMap(({ content, line }) =>
      // Without parentheses, an object literal would be parsed as a block.
      textsOfScript(content.startsWith('{') ? `(${content})` : content, line),
    ),
  ]
}

/** Returns the expressions in a template: interpolations, bindings and event handlers. @param {unknown} node */
function expressionsOf(node) {
  /** @type {{ content: string, line: number }[]} */
  const found = []
  const visit = (/** @type {any} */ node) => {
    if (!node) return
    if (node.type === SIMPLE_EXPRESSION && !node.isStatic) {
      found.push({ content: node.loc.source, line: node.loc.start.line })
    }
    if (node.type === INTERPOLATION) visit(node.content)
    for (const prop of node.props ?? []) {
      visit(prop.arg)
      visit(prop.exp)
    }
    for (const child of node.children ?? []) visit(child)
  }
  visit(node)
  return found
}
// Node types of Vue's template compiler.
const SIMPLE_EXPRESSION = 4
const INTERPOLATION = 5

/** @param {string} code @param {number} firstLine */
function textsOfScript(code, firstLine) {
  if (!RUSSIAN.test(code)) return []
  const source = ts.createSourceFile('texts.ts', code, ts.ScriptTarget.Latest, true)
  /** @type {InterfaceText[]} */
  const texts = []
  const seen = new Set()
  const add = (/** @type {ts.Node} */ node, /** @type {string} */ key, /** @type {boolean} */ translated) => {
    if (!RUSSIAN.test(key)) return
    const line = source.getLineAndCharacterOfPosition(node.getStart()).line + firstLine
    texts.push({ key, line, translated })
  }
  const visit = (/** @type {ts.Node} */ node) => {
    if (ts.isCallExpression(node) && ts.isIdentifier(node.expression) && node.expression.text === 't') {
      const [text, , context] = node.arguments
      const contextName = context && ts.isStringLiteralLike(context) ? context.text : undefined
      for (const value of text ? valuesOf(text, seen) : []) {
        add(node, catalogueKey(value, contextName), true)
      }
    }
    if (ts.isStringLiteralLike(node) && !seen.has(node)) add(node, catalogueKey(node.text), false)
    ts.forEachChild(node, visit)
  }
  visit(source)
  return texts
}

/**
 * Returns the texts that an expression can evaluate to, as far as they are literals.
 * @param {ts.Expression} node
 * @param {Set<ts.Node>} seen collects the literals that were read
 * @returns {string[]}
 */
function valuesOf(node, seen) {
  if (ts.isStringLiteralLike(node)) {
    seen.add(node)
    return [node.text]
  }
  // A template string can't have an entry. Return its source, so that it is reported as missing.
  if (ts.isTemplateExpression(node)) return [node.getText()]
  if (ts.isParenthesizedExpression(node) || ts.isAsExpression(node)) return valuesOf(node.expression, seen)
  if (ts.isConditionalExpression(node)) {
    return [...valuesOf(node.whenTrue, seen), ...valuesOf(node.whenFalse, seen)]
  }
  if (ts.isBinaryExpression(node)) {
    const left = valuesOf(node.left, seen)
    const right = valuesOf(node.right, seen)
    if (node.operatorToken.kind !== ts.SyntaxKind.PlusToken) return [...left, ...right]
    return left.flatMap((start) => right.map((end) => start + end))
  }
  return []
}
