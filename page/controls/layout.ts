/** How boxes lay out their content. The values are the flex layout's own keywords. */

export enum ContentAlignment {
  Start = "flex-start",
  Center = "center",
  End = "flex-end",
  Stretch = "stretch",
  SpaceBetween = "space-between",
  SpaceEvenly = "space-evenly",
}

export enum ContentWrap {
  NoWrap = "nowrap",
  Wrap = "wrap",
  WrapReverse = "wrap-reverse",
}

export enum Orientation {
  TopDown = "column",
  BottomUp = "column-reverse",
  LeftToRight = "row",
  RightToLeft = "row-reverse",
}
