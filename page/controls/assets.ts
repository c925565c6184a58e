/**
 * The addresses of the page's own pictures. `pictures/draw.mjs` draws them.
 *
 * Each address is spelt out, so that the build finds the file and fails without it.
 */
export const Assets = {
  /** Connections, schemas and what a schema holds. Keys with `Current` show the current item. */
  db: {
    ostraConnectionIcon: path(new URL("./pictures/connectionOstra.svg?no-inline", import.meta.url)),
    sqliteConnectionIcon: path(
      new URL("./pictures/connectionSqlite.svg?no-inline", import.meta.url),
    ),
    schemaIcon: path(new URL("./pictures/schema.svg?no-inline", import.meta.url)),
    schemaCurrentIcon: path(new URL("./pictures/schemaCurrent.svg?no-inline", import.meta.url)),
    ostraSchemaIcon: path(new URL("./pictures/schemaOstra.svg?no-inline", import.meta.url)),
    ostraSchemaCurrentIcon: path(
      new URL("./pictures/schemaOstraCurrent.svg?no-inline", import.meta.url),
    ),
    sqliteSchemaIcon: path(new URL("./pictures/schemaSqlite.svg?no-inline", import.meta.url)),
    sqliteSchemaCurrentIcon: path(
      new URL("./pictures/schemaSqliteCurrent.svg?no-inline", import.meta.url),
    ),
    tableIcon: path(new URL("./pictures/schemaTable.svg?no-inline", import.meta.url)),
    tablesIcon: path(new URL("./pictures/schemaTables.svg?no-inline", import.meta.url)),
    columnNullableIcon: path(
      new URL("./pictures/schemaTableColumn.svg?no-inline", import.meta.url),
    ),
    columnNotNullIcon: path(
      new URL("./pictures/schemaTableColumnNN.svg?no-inline", import.meta.url),
    ),
    columnPkIcon: path(new URL("./pictures/schemaTableColumnPK.svg?no-inline", import.meta.url)),
    columnsIcon: path(new URL("./pictures/schemaTableColumns.svg?no-inline", import.meta.url)),
    procedureIcon: path(new URL("./pictures/schemaProcedure.svg?no-inline", import.meta.url)),
    proceduresIcon: path(new URL("./pictures/schemaProcedures.svg?no-inline", import.meta.url)),
    functionIcon: path(new URL("./pictures/schemaFunction.svg?no-inline", import.meta.url)),
    functionsIcon: path(new URL("./pictures/schemaFunctions.svg?no-inline", import.meta.url)),
    libraryIcon: path(new URL("./pictures/schemaLibrary.svg?no-inline", import.meta.url)),
    librariesIcon: path(new URL("./pictures/schemaLibraries.svg?no-inline", import.meta.url)),
    procedureJsIcon: path(new URL("./pictures/schemaProcedureJs.svg?no-inline", import.meta.url)),
    functionJsIcon: path(new URL("./pictures/schemaFunctionJs.svg?no-inline", import.meta.url)),
    eventIcon: path(new URL("./pictures/schemaEvent.svg?no-inline", import.meta.url)),
    eventsIcon: path(new URL("./pictures/schemaEvents.svg?no-inline", import.meta.url)),
    triggerIcon: path(new URL("./pictures/schemaTableTrigger.svg?no-inline", import.meta.url)),
    triggersIcon: path(new URL("./pictures/schemaTableTriggers.svg?no-inline", import.meta.url)),
    viewIcon: path(new URL("./pictures/schemaView.svg?no-inline", import.meta.url)),
    jdvIcon: path(new URL("./pictures/schemaViewDuality.svg?no-inline", import.meta.url)),
    jsonObjectIcon: path(new URL("./pictures/jsonObject.svg?no-inline", import.meta.url)),
    viewsIcon: path(new URL("./pictures/schemaViews.svg?no-inline", import.meta.url)),
    indexIcon: path(new URL("./pictures/schemaTableIndex.svg?no-inline", import.meta.url)),
    indexesIcon: path(new URL("./pictures/schemaTableIndexes.svg?no-inline", import.meta.url)),
    foreignKeyIcon: path(
      new URL("./pictures/schemaTableForeignKey.svg?no-inline", import.meta.url),
    ),
    foreignKeysIcon: path(
      new URL("./pictures/schemaTableForeignKeys.svg?no-inline", import.meta.url),
    ),
    schemaTableForeignKey11Icon: path(
      new URL("./pictures/schemaTableForeignKey11.svg?no-inline", import.meta.url),
    ),
    schemaTableForeignKey11TopToRightIcon: path(
      new URL("./pictures/schemaTableForeignKey11TopToRight.svg?no-inline", import.meta.url),
    ),
    schemaTableForeignKey1NIcon: path(
      new URL("./pictures/schemaTableForeignKey.svg?no-inline", import.meta.url),
    ),
    schemaTableForeignKey1NTopToRightIcon: path(
      new URL("./pictures/schemaTableForeignKey1NTopToRight.svg?no-inline", import.meta.url),
    ),
    schemaTableForeignKeyN1Icon: path(
      new URL("./pictures/schemaTableForeignKeyN1.svg?no-inline", import.meta.url),
    ),
    schemaTableForeignKeyN1TopToRightIcon: path(
      new URL("./pictures/schemaTableForeignKeyN1TopToRight.svg?no-inline", import.meta.url),
    ),
    schemasIcon: path(new URL("./pictures/schemas.svg?no-inline", import.meta.url)),
    databaseIcon: path(new URL("./pictures/database.svg?no-inline", import.meta.url)),
    databaseEngineIcon: path(new URL("./pictures/databaseEngine.svg?no-inline", import.meta.url)),
    vectorDbIcon: path(new URL("./pictures/vectorDb.svg?no-inline", import.meta.url)),
    runNotebookIcon: path(new URL("./pictures/runNotebook.svg?no-inline", import.meta.url)),
    runScriptIcon: path(new URL("./pictures/runScript.svg?no-inline", import.meta.url)),
  },

  /** Kinds of documents and pages. */
  documents: {
    overviewPageIcon: path(new URL("./pictures/overviewPage.svg?no-inline", import.meta.url)),
    sessionIcon: path(new URL("./pictures/terminal.svg?no-inline", import.meta.url)),
    adminBackupIcon: path(new URL("./pictures/adminBackup.svg?no-inline", import.meta.url)),
    adminDashboardIcon: path(new URL("./pictures/adminDashboard.svg?no-inline", import.meta.url)),
    adminPerformanceDashboardIcon: path(
      new URL("./pictures/adminPerformanceDashboard.svg?no-inline", import.meta.url),
    ),
    adminServerStatusIcon: path(
      new URL("./pictures/adminServerStatus.svg?no-inline", import.meta.url),
    ),
    clientConnectionsIcon: path(
      new URL("./pictures/clientConnections.svg?no-inline", import.meta.url),
    ),
    notebookIcon: path(new URL("./pictures/notebook.svg?no-inline", import.meta.url)),
  },

  /** Objects of REST services. */
  kalo: {
    mainIcon: path(new URL("./pictures/kalo.svg?no-inline", import.meta.url)),
    schemaIcon: path(new URL("./pictures/kaloSchema.svg?no-inline", import.meta.url)),
    contentFileIcon: path(new URL("./pictures/kaloContentFile.svg?no-inline", import.meta.url)),
    contentSetIcon: path(new URL("./pictures/kaloContentSet.svg?no-inline", import.meta.url)),
    dbObjectIcon: path(new URL("./pictures/jsonObject.svg?no-inline", import.meta.url)),
    dbObjectFunctionIcon: path(
      new URL("./pictures/kaloDbObjectFunction.svg?no-inline", import.meta.url),
    ),
    dbObjectProcedureIcon: path(
      new URL("./pictures/kaloDbObjectProcedure.svg?no-inline", import.meta.url),
    ),
    dbObjectTableIcon: path(new URL("./pictures/kaloDbObjectTable.svg?no-inline", import.meta.url)),
    dbObjectViewIcon: path(new URL("./pictures/kaloDbObjectView.svg?no-inline", import.meta.url)),
    serviceIcon: path(new URL("./pictures/kaloService.svg?no-inline", import.meta.url)),
    serviceDefaultIcon: path(
      new URL("./pictures/kaloServiceDefault.svg?no-inline", import.meta.url),
    ),
    authAppIcon: path(new URL("./pictures/kaloAuthApp.svg?no-inline", import.meta.url)),
    authAppsIcon: path(new URL("./pictures/kaloAuthApps.svg?no-inline", import.meta.url)),
  },

  /** Entries of the cloud tree. */
  nimbra: {
    bastionIcon: path(new URL("./pictures/nimbraBastion.svg?no-inline", import.meta.url)),
    bastionCurrentIcon: path(
      new URL("./pictures/nimbraBastionCurrent.svg?no-inline", import.meta.url),
    ),
    computeIcon: path(new URL("./pictures/nimbraCompute.svg?no-inline", import.meta.url)),
    computeCurrentIcon: path(
      new URL("./pictures/nimbraComputeCurrent.svg?no-inline", import.meta.url),
    ),
    dbSystemIcon: path(new URL("./pictures/nimbraDbSystem.svg?no-inline", import.meta.url)),
    dbSystemVtxIcon: path(new URL("./pictures/nimbraDbSystemVtx.svg?no-inline", import.meta.url)),
    loadBalancerIcon: path(new URL("./pictures/nimbraLoadBalancer.svg?no-inline", import.meta.url)),
    profileIcon: path(new URL("./pictures/nimbraProfile.svg?no-inline", import.meta.url)),
    profileCurrentIcon: path(
      new URL("./pictures/nimbraProfileCurrent.svg?no-inline", import.meta.url),
    ),
  },

  /** The target architecture of a migration. */
  nimbraArchitecture: {
    bucketIcon: path(new URL("./pictures/bucket.svg?no-inline", import.meta.url)),
    computeIcon: path(new URL("./pictures/compute.svg?no-inline", import.meta.url)),
    databaseIcon: path(new URL("./pictures/database-architecture.svg?no-inline", import.meta.url)),
    encryptionIcon: path(new URL("./pictures/encryption.svg?no-inline", import.meta.url)),
    ostraDbSystemIcon: path(new URL("./pictures/ostraDbSystem.svg?no-inline", import.meta.url)),
    ostraVantorIcon: path(new URL("./pictures/ostraVantor.svg?no-inline", import.meta.url)),
    objectStorageIcon: path(new URL("./pictures/objectStorage.svg?no-inline", import.meta.url)),
    siteToSiteVPNIcon: path(new URL("./pictures/siteToSiteVPN.svg?no-inline", import.meta.url)),
    userIcon: path(new URL("./pictures/user.svg?no-inline", import.meta.url)),
  },

  /** Files by language, and folders. */
  file: {
    defaultIcon: path(new URL("./pictures/default.svg?no-inline", import.meta.url)),
    javascriptIcon: path(new URL("./pictures/scriptJs.svg?no-inline", import.meta.url)),
    ostraIcon: path(new URL("./pictures/scriptOstra.svg?no-inline", import.meta.url)),
    pythonIcon: path(new URL("./pictures/scriptPy.svg?no-inline", import.meta.url)),
    sqliteIcon: path(new URL("./pictures/scriptSqlite.svg?no-inline", import.meta.url)),
    typescriptIcon: path(new URL("./pictures/scriptTs.svg?no-inline", import.meta.url)),
    folderIcon: path(new URL("./pictures/folder.svg?no-inline", import.meta.url)),
    folderCurrentIcon: path(new URL("./pictures/folderCurrent.svg?no-inline", import.meta.url)),
    newFolderIcon: path(new URL("./pictures/newFolder.svg?no-inline", import.meta.url)),
  },

  /** REST routers. */
  router: {
    routerIcon: path(new URL("./pictures/router.svg?no-inline", import.meta.url)),
    routersIcon: path(new URL("./pictures/routers.svg?no-inline", import.meta.url)),
  },

  /** Buttons and markers of many pages. */
  misc: {
    ostraLogoIcon: path(new URL("./pictures/module-sql.svg?no-inline", import.meta.url)),
    docsIcon: path(new URL("./pictures/docs.svg?no-inline", import.meta.url)),
    closeIcon: path(new URL("./pictures/close.svg?no-inline", import.meta.url)),
    close2Icon: path(new URL("./pictures/close2.svg?no-inline", import.meta.url)),
    newNotebookIcon: path(new URL("./pictures/newNotebook.svg?no-inline", import.meta.url)),
    newScriptIcon: path(new URL("./pictures/newScript.svg?no-inline", import.meta.url)),
    scriptIcon: path(new URL("./pictures/script.svg?no-inline", import.meta.url)),
    scriptingIcon: path(new URL("./pictures/scripting.svg?no-inline", import.meta.url)),
    addIcon: path(new URL("./pictures/add.svg?no-inline", import.meta.url)),
    allowSortingIcon: path(new URL("./pictures/allowSorting.svg?no-inline", import.meta.url)),
    arrowIcon: path(new URL("./pictures/arrow.svg?no-inline", import.meta.url)),
    checkAllIcon: path(new URL("./pictures/checkAll.svg?no-inline", import.meta.url)),
    checkNoneIcon: path(new URL("./pictures/checkNone.svg?no-inline", import.meta.url)),
    chevronIcon: path(new URL("./pictures/chevron-right.svg?no-inline", import.meta.url)),
    cloneIcon: path(new URL("./pictures/clone.svg?no-inline", import.meta.url)),
    connectedIcon: path(new URL("./pictures/connected.svg?no-inline", import.meta.url)),
    debuggerIcon: path(new URL("./pictures/debugger.svg?no-inline", import.meta.url)),
    disconnectedIcon: path(new URL("./pictures/disconnected.svg?no-inline", import.meta.url)),
    editIcon: path(new URL("./pictures/edit.svg?no-inline", import.meta.url)),
    editorIconSideLineStraightIcon: path(
      new URL("./pictures/editor-side-line-straight.svg?no-inline", import.meta.url),
    ),
    editorSideLineIcon: path(new URL("./pictures/editor-side-line.svg?no-inline", import.meta.url)),
    ensurePrivilegesIcon: path(
      new URL("./pictures/ensurePrivileges.svg?no-inline", import.meta.url),
    ),
    inIcon: path(new URL("./pictures/in.svg?no-inline", import.meta.url)),
    inOutIcon: path(new URL("./pictures/inOut.svg?no-inline", import.meta.url)),
    isKeyIcon: path(new URL("./pictures/isKey.svg?no-inline", import.meta.url)),
    noIcon: path(new URL("./pictures/no-preview.svg?no-inline", import.meta.url)),
    noCheckIcon: path(new URL("./pictures/noCheck.svg?no-inline", import.meta.url)),
    noFilterIcon: path(new URL("./pictures/noFilter.svg?no-inline", import.meta.url)),
    noUpdateIcon: path(new URL("./pictures/noUpdate.svg?no-inline", import.meta.url)),
    outIcon: path(new URL("./pictures/out.svg?no-inline", import.meta.url)),
    parametersIcon: path(new URL("./pictures/parameters.svg?no-inline", import.meta.url)),
    passwordIcon: path(new URL("./pictures/password.svg?no-inline", import.meta.url)),
    plusIcon: path(new URL("./pictures/plus.svg?no-inline", import.meta.url)),
    refreshIcon: path(new URL("./pictures/refresh.svg?no-inline", import.meta.url)),
    removeIcon: path(new URL("./pictures/remove.svg?no-inline", import.meta.url)),
    rowOwnershipIcon: path(new URL("./pictures/rowOwnership.svg?no-inline", import.meta.url)),
    settingsIcon: path(new URL("./pictures/settings.svg?no-inline", import.meta.url)),
    shellTaskIcon: path(new URL("./pictures/shellTask.svg?no-inline", import.meta.url)),
    squiggleIcon: path(new URL("./pictures/squiggle.svg?no-inline", import.meta.url)),
    unnestIcon: path(new URL("./pictures/unnest.svg?no-inline", import.meta.url)),
  },

  /** Marks of state for `Icon`: a picture, and with `Mask` the shape cut out for it. */
  overlay: {
    disabled: path(new URL("./pictures/disabled.svg?no-inline", import.meta.url)),
    disabledMask: path(new URL("./pictures/disabledMask.svg?no-inline", import.meta.url)),
    error: path(new URL("./pictures/error.svg?no-inline", import.meta.url)),
    errorMask: path(new URL("./pictures/errorMask.svg?no-inline", import.meta.url)),
    inDevelopment: path(new URL("./pictures/inDevelopment.svg?no-inline", import.meta.url)),
    inDevelopmentMask: path(new URL("./pictures/inDevelopmentMask.svg?no-inline", import.meta.url)),
    link: path(new URL("./pictures/link.svg?no-inline", import.meta.url)),
    linkMask: path(new URL("./pictures/linkMask.svg?no-inline", import.meta.url)),
    live: path(new URL("./pictures/live.svg?no-inline", import.meta.url)),
    liveMask: path(new URL("./pictures/liveMask.svg?no-inline", import.meta.url)),
    lock: path(new URL("./pictures/lock.svg?no-inline", import.meta.url)),
    lockMask: path(new URL("./pictures/lockMask.svg?no-inline", import.meta.url)),
    private: path(new URL("./pictures/private.svg?no-inline", import.meta.url)),
    statusDotBlue: path(new URL("./pictures/statusDotBlue.svg?no-inline", import.meta.url)),
    statusDotGreen: path(new URL("./pictures/statusDotGreen.svg?no-inline", import.meta.url)),
    statusDotMask: path(new URL("./pictures/statusDotMask.svg?no-inline", import.meta.url)),
    statusDotOrange: path(new URL("./pictures/statusDotOrange.svg?no-inline", import.meta.url)),
    statusDotRed: path(new URL("./pictures/statusDotRed.svg?no-inline", import.meta.url)),
    updateAvailable: path(new URL("./pictures/updateAvailable.svg?no-inline", import.meta.url)),
    updateAvailableMask: path(
      new URL("./pictures/updateAvailableMask.svg?no-inline", import.meta.url),
    ),
  },

  /** Toolbar buttons. */
  toolbar: {
    autoCommitActiveIcon: path(
      new URL("./pictures/toolbar-auto_commit-active.svg?no-inline", import.meta.url),
    ),
    autoCommitInactiveIcon: path(
      new URL("./pictures/toolbar-auto_commit-inactive.svg?no-inline", import.meta.url),
    ),
    backgroundThreadsActiveIcon: path(
      new URL("./pictures/toolbar-background-threads-active.svg?no-inline", import.meta.url),
    ),
    backgroundThreadsInactiveIcon: path(
      new URL("./pictures/toolbar-background-threads-inactive.svg?no-inline", import.meta.url),
    ),
    closeIcon3: path(new URL("./pictures/toolbar-close.svg?no-inline", import.meta.url)),
    commitIcon: path(new URL("./pictures/toolbar-commit.svg?no-inline", import.meta.url)),
    editIcon2: path(new URL("./pictures/toolbar-edit.svg?no-inline", import.meta.url)),
    executeIcon: path(new URL("./pictures/toolbar-execute.svg?no-inline", import.meta.url)),
    executeAndNewCmdIcon: path(
      new URL("./pictures/toolbar-execute_and_new_cmd.svg?no-inline", import.meta.url),
    ),
    executeCaretIcon: path(
      new URL("./pictures/toolbar-execute_caret.svg?no-inline", import.meta.url),
    ),
    executeCaretVantorIcon: path(
      new URL("./pictures/toolbar-execute_caret_vantor.svg?no-inline", import.meta.url),
    ),
    executeExplainIcon: path(
      new URL("./pictures/toolbar-execute_explain.svg?no-inline", import.meta.url),
    ),
    executeVantorIcon: path(
      new URL("./pictures/toolbar-execute_vantor.svg?no-inline", import.meta.url),
    ),
    executePrintTextIcon: path(
      new URL("./pictures/toolbar-execute_print_text.svg?no-inline", import.meta.url),
    ),
    expandIcon: path(new URL("./pictures/toolbar-expand.svg?no-inline", import.meta.url)),
    exportIcon: path(new URL("./pictures/export.svg?no-inline", import.meta.url)),
    formatIcon: path(new URL("./pictures/toolbar-format.svg?no-inline", import.meta.url)),
    formatCaretIcon: path(
      new URL("./pictures/toolbar-format_caret.svg?no-inline", import.meta.url),
    ),
    gridIcon: path(new URL("./pictures/toolbar-grid.svg?no-inline", import.meta.url)),
    importIcon: path(new URL("./pictures/import.svg?no-inline", import.meta.url)),
    infoActiveIcon: path(new URL("./pictures/toolbar-info-active.svg?no-inline", import.meta.url)),
    infoInactiveIcon: path(
      new URL("./pictures/toolbar-info-inactive.svg?no-inline", import.meta.url),
    ),
    killConnectionIcon: path(
      new URL("./pictures/toolbar-kill_connection.svg?no-inline", import.meta.url),
    ),
    killQueryIcon: path(new URL("./pictures/toolbar-kill_query.svg?no-inline", import.meta.url)),
    loadEditorIcon: path(new URL("./pictures/toolbar-load-editor.svg?no-inline", import.meta.url)),
    loadIcon: path(new URL("./pictures/toolbar-load.svg?no-inline", import.meta.url)),
    loadScriptIcon: path(new URL("./pictures/toolbar-load-script.svg?no-inline", import.meta.url)),
    maximizeIcon: path(new URL("./pictures/toolbar-maximize.svg?no-inline", import.meta.url)),
    menuIcon: path(new URL("./pictures/toolbar-menu.svg?no-inline", import.meta.url)),
    newFileSelectorIcon: path(
      new URL("./pictures/toolbar-new-file-selector.svg?no-inline", import.meta.url),
    ),
    newFileIcon: path(new URL("./pictures/toolbar-new-file.svg?no-inline", import.meta.url)),
    newShellConsoleIcon: path(
      new URL("./pictures/toolbar-new-shell-console.svg?no-inline", import.meta.url),
    ),
    normalizeIcon: path(new URL("./pictures/toolbar-normalize.svg?no-inline", import.meta.url)),
    pageNextIcon: path(new URL("./pictures/toolbar-page_next.svg?no-inline", import.meta.url)),
    pagePreviousIcon: path(
      new URL("./pictures/toolbar-page_previous.svg?no-inline", import.meta.url),
    ),
    previewIcon: path(new URL("./pictures/toolbar-preview.svg?no-inline", import.meta.url)),
    refreshIcon2: path(new URL("./pictures/toolbar-refresh.svg?no-inline", import.meta.url)),
    rollbackIcon: path(new URL("./pictures/toolbar-rollback.svg?no-inline", import.meta.url)),
    saveEditorIcon: path(new URL("./pictures/toolbar-save-editor.svg?no-inline", import.meta.url)),
    saveIcon: path(new URL("./pictures/toolbar-save.svg?no-inline", import.meta.url)),
    saveScriptIcon: path(new URL("./pictures/toolbar-save-script.svg?no-inline", import.meta.url)),
    searchIcon: path(new URL("./pictures/toolbar-search.svg?no-inline", import.meta.url)),
    showDetailsActiveIcon: path(
      new URL("./pictures/toolbar-show-details-active.svg?no-inline", import.meta.url),
    ),
    showDetailsInactiveIcon: path(
      new URL("./pictures/toolbar-show-details-inactive.svg?no-inline", import.meta.url),
    ),
    showCtrlCarsActiveIcon: path(
      new URL("./pictures/toolbar-show_ctrl_cars-active.svg?no-inline", import.meta.url),
    ),
    showCtrlCharsInactiveIcon: path(
      new URL("./pictures/toolbar-show_ctrl_chars-inactive.svg?no-inline", import.meta.url),
    ),
    showHiddenActiveIcon: path(
      new URL("./pictures/toolbar-show_hidden-active.svg?no-inline", import.meta.url),
    ),
    showHiddenInactiveIcon: path(
      new URL("./pictures/toolbar-show_hidden-inactive.svg?no-inline", import.meta.url),
    ),
    sleepingConnsActiveIcon: path(
      new URL("./pictures/toolbar-sleeping_conns-active.svg?no-inline", import.meta.url),
    ),
    sleepingConnsInactiveIcon: path(
      new URL("./pictures/toolbar-sleeping_conns-inactive.svg?no-inline", import.meta.url),
    ),
    sqlPreviewActiveIcon: path(
      new URL("./pictures/toolbar-sql_preview-active.svg?no-inline", import.meta.url),
    ),
    sqlPreviewInactiveIcon: path(
      new URL("./pictures/toolbar-sql_preview-inactive.svg?no-inline", import.meta.url),
    ),
    sqlPreviewIcon: path(new URL("./pictures/toolbar-sql_preview.svg?no-inline", import.meta.url)),
    stopExecutionIcon: path(
      new URL("./pictures/toolbar-stop_execution.svg?no-inline", import.meta.url),
    ),
    stopOnErrorActiveIcon: path(
      new URL("./pictures/toolbar-stop_on_error-active.svg?no-inline", import.meta.url),
    ),
    stopOnErrorInactiveIcon: path(
      new URL("./pictures/toolbar-stop_on_error-inactive.svg?no-inline", import.meta.url),
    ),
    wordWrapActiveIcon: path(
      new URL("./pictures/toolbar-word_wrap-active.svg?no-inline", import.meta.url),
    ),
    wordWrapInactiveIcon: path(
      new URL("./pictures/toolbar-word_wrap-inactive.svg?no-inline", import.meta.url),
    ),
    historyBackIcon: path(
      new URL("./pictures/toolbar-history-back.svg?no-inline", import.meta.url),
    ),
    historyForwardIcon: path(
      new URL("./pictures/toolbar-history-forward.svg?no-inline", import.meta.url),
    ),
  },

  /** Tools of the diagram designer. */
  drav: {
    toolPointerIcon: path(
      new URL("./pictures/toolbar-tool-pointer.svg?no-inline", import.meta.url),
    ),
    toolHandIcon: path(new URL("./pictures/toolbar-tool-hand.svg?no-inline", import.meta.url)),
    toolMagnifyIcon: path(
      new URL("./pictures/toolbar-tool-magnifier.svg?no-inline", import.meta.url),
    ),
    toolViewResetIcon: path(
      new URL("./pictures/toolbar-view-reset.svg?no-inline", import.meta.url),
    ),
    toolViewGridIcon: path(new URL("./pictures/toolbar-view-grid.svg?no-inline", import.meta.url)),
    toolViewRulerIcon: path(
      new URL("./pictures/toolbar-view-ruler.svg?no-inline", import.meta.url),
    ),
    toolViewLockIcon: path(new URL("./pictures/toolbar-view-lock.svg?no-inline", import.meta.url)),
  },

  /** The data navigator and the chat options. */
  tarnpool: {
    chatOptionsIcon: path(new URL("./pictures/chatOptions.svg?no-inline", import.meta.url)),
    dataLakeIcon: path(new URL("./pictures/dataLake.svg?no-inline", import.meta.url)),
    navigatorIcon: path(new URL("./pictures/tarnpoolNavigator.svg?no-inline", import.meta.url)),
    houseIcon: path(new URL("./pictures/tarnpoolHouse.svg?no-inline", import.meta.url)),
    navigatorTarnpoolIcon: path(
      new URL("./pictures/tarnpoolNavigatorTarnpool.svg?no-inline", import.meta.url),
    ),
    navigatorObjectStorageIcon: path(
      new URL("./pictures/tarnpoolNavigatorObjectStorage.svg?no-inline", import.meta.url),
    ),
    navigatorOnPremiseIcon: path(
      new URL("./pictures/tarnpoolNavigatorOnPremise.svg?no-inline", import.meta.url),
    ),
    workflowSeparatorIcon: path(
      new URL("./pictures/workflowSeparator.svg?no-inline", import.meta.url),
    ),
    workflowTopLineIcon: path(new URL("./pictures/workflowTopLine.png?no-inline", import.meta.url)),
  },

  /** Modules and the application itself, in their own colours where they have any. */
  modules: {
    appIcon: path(new URL("./pictures/app-icon.svg?no-inline", import.meta.url)),
    moduleShellIcon: path(new URL("./pictures/module-shell.svg?no-inline", import.meta.url)),
    moduleSqlIcon: path(new URL("./pictures/module-sql.svg?no-inline", import.meta.url)),
    moduleClusterIcon: path(new URL("./pictures/module-cluster.svg?no-inline", import.meta.url)),
    olderDavenloftIcon: path(new URL("./pictures/older-davenloft.svg?no-inline", import.meta.url)),
    olderShellExtensionIcon: path(
      new URL("./pictures/older-shell-extension.svg?no-inline", import.meta.url),
    ),
  },

  /** Markers in the cells of a result grid. */
  data: {
    blobIcon: path(new URL("./pictures/data-blob.svg?no-inline", import.meta.url)),
    defaultValueIcon: path(new URL("./pictures/data-default.svg?no-inline", import.meta.url)),
    geometryIcon: path(new URL("./pictures/data-geometry.svg?no-inline", import.meta.url)),
    nullIcon: path(new URL("./pictures/data-null.svg?no-inline", import.meta.url)),
    vectorIcon: path(new URL("./pictures/data-vector.svg?no-inline", import.meta.url)),
    jsonIcon: path(new URL("./pictures/data-json.svg?no-inline", import.meta.url)),
  },

  /** Pages of the migration assistant. */
  migration: {
    databaseCloudInstance: path(
      new URL("./pictures/database-cloud-instance.svg?no-inline", import.meta.url),
    ),
    databaseInstance: path(new URL("./pictures/database-instance.svg?no-inline", import.meta.url)),
    infoBig: path(new URL("./pictures/info-big.svg?no-inline", import.meta.url)),
    infoNetwork: path(new URL("./pictures/info-network.svg?no-inline", import.meta.url)),
    unavailable: path(new URL("./pictures/unavailable.svg?no-inline", import.meta.url)),
    warningBig: path(new URL("./pictures/warning-big.svg?no-inline", import.meta.url)),
  },
} as const;

function path(address: URL): string {
  return address.pathname;
}
