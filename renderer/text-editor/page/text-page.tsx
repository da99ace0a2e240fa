/*
 * Joins the editor of one item with the stores and tools around it: toolbar, preview, lint status,
 * log filter and dropped files. They reach the editor through one shared ref, which is read at the
 * moment of use and may be empty. Callbacks and page options depend on the item id alone and so
 * stay the same objects while the text changes. A language picked in the toolbar or through the
 * page options ends in chooseLanguage, which updates the tab and saves the item.
 */
import { memo, useCallback, useLayoutEffect, useMemo, useRef } from 'react'
import type { TextPageLanguage } from '../../../shared/code/languages'
import { itemById, useItemsStore } from '../../items'
import { FilesBelowPage, registerTextPageFileDrop } from '../../transfer'
import {
  codeItemLanguage,
  type ItemEditorProps,
  isLargeCodeBody,
  saveItemFields,
  tabOf,
  useEditorStore,
} from '../../workspace'
import { CodeToolbar, type CodeToolbarProps } from '../chrome/code-toolbar'
import type { OnPickTemplate } from '../chrome/mermaid-templates'
import {
  type CodeEditorHandle,
  registerCodeEditorForItem,
  unregisterCodeEditorForItem,
} from '../editor/code-editor-handle'
import { usePagePreview } from '../preview/use-page-preview'
import { type OnLintStatus, useCodeLintStore } from '../structure/lint'
import { LogFilterBar, useLogFilter } from '../structure/log-filter-bar'
import { TextEditor } from '../text-editor'
import { withLineBreakOf } from '../text-view'
import type { TextPageOptions } from './page-features'

// A page that keeps its text as it is typed, with the tools for its language.
export function TextPage(props: ItemEditorProps) {
  const { itemId, body, language, pageActions } = props
  const editorRef = useRef<CodeEditorHandle>(null)
  const isPinned = useEditorStore(state => tabOf(state, itemId)?.languageManual === true)
  const isLarge = isLargeCodeBody(body)
  // Large logs get no filter, whatever their language says.
  const hasLogFilter = useLogFilter(itemId, language === 'log' && !isLarge, editorRef)
  const tellLint = useCallback<OnLintStatus>(
    status => useCodeLintStore.getState().setStatus(itemId, status),
    [itemId],
  )
  useLayoutEffect(() => {
    const editor = editorRef.current
    if (!editor) return
    registerCodeEditorForItem(itemId, editor)
    // The cleanup holds the handle that was registered. The ref may be empty or point to another
    // one by then.
    return () => unregisterCodeEditorForItem(itemId, editor)
  }, [itemId])

  const pickTemplate = useCallback<OnPickTemplate>((_id, source) => {
    editorRef.current?.replaceContent(source)
    editorRef.current?.focus()
  }, [])
  const pickLanguage = useCallback<CodeToolbarProps['onLanguageChange']>(
    // A text page is offered none of the others.
    next => chooseLanguage(itemId, next as TextPageLanguage | null, editorRef.current),
    [itemId],
  )
  // The result has two halves: `editor` is spread into the editor below and `toolbar` into its
  // toolbar.
  const preview = usePagePreview({ ...props, isLarge, editorRef, onPickTemplate: pickTemplate })

  // The functions inside read the stores when they are called. So their answers are current
  // although the object is rebuilt for another item only.
  const page = useMemo<TextPageOptions>(
    () => ({
      itemId,
      isLocked: () => itemById(useItemsStore.getState().items, itemId)?.locked === true,
      language: {
        // Null means that nobody chose the language by hand, even if the tab has one that was
        // worked out from its text.
        read() {
          const tab = tabOf(useEditorStore.getState(), itemId)
          return tab?.languageManual ? tab.language : null
        },
        choose: next => chooseLanguage(itemId, next, editorRef.current),
      },
    }),
    [itemId],
  )
  // What the registration returns becomes the cleanup of the effect, so it has to be returned from
  // here.
  useLayoutEffect(
    () =>
      registerTextPageFileDrop({
        itemId,
        // The tools and the strip of files stand for the page.
        getElements() {
          const dom = editorRef.current?.getView()?.dom
          return [dom?.closest('[data-text-page-surface]') ?? null]
        },
        // Without an editor this compares undefined with 0, and the page counts as not empty.
        isEmpty: () => editorRef.current?.getView()?.state.doc.length === 0,
        isLocked: page.isLocked,
        loadContent: text => editorRef.current?.replaceContent(text, [withLineBreakOf(text)]),
      }),
    [itemId, page],
  )

  // The order of the spreads matters. What the preview gives for the editor wins over the props of
  // the same name, and the attributes written out after it win over both.
  return (
    <TextEditor
      {...props}
      {...preview.editor}
      page={page}
      editorRef={editorRef}
      onLintStatus={tellLint}
      below={<FilesBelowPage key={itemId} itemId={itemId} />}
      toolbar={
        <>
          <PageToolbar
            editorRef={editorRef}
            language={language}
            languagePinned={isPinned}
            isLarge={isLarge}
            pageItemId={itemId}
            chromeActions={pageActions}
            {...preview.toolbar}
            onLanguageChange={pickLanguage}
            onPickDiagramTemplate={pickTemplate}
          />
          {hasLogFilter && <LogFilterBar editorRef={editorRef} />}
        </>
      }
    />
  )
}

// Not drawn anew for every text that the page tells.
const PageToolbar = memo(CodeToolbar)

/**
 * A language pins the choice. Null gives it back to detection: the tab gets what title and current
 * text suggest, while the item is saved with a null language and `lang_pinned` false.
 */
function chooseLanguage(
  itemId: string,
  language: TextPageLanguage | null,
  editor: CodeEditorHandle | null,
): void {
  const store = useEditorStore.getState()
  if (language) {
    store.setCodeTabLanguage(itemId, language)
  } else {
    const title = tabOf(store, itemId)?.title ?? ''
    store.setCodeTabLanguageAuto(itemId, codeItemLanguage(title, editor?.getValue() ?? ''))
  }
  // The tab has changed already, and nobody waits for the saving.
  void saveItemFields(itemId, { language, lang_pinned: language !== null })
}
