/**
 * Words that are never a subject. No vehicles, animals or professions: a car that drives through the whole film has to
 * look the same every time, just as a person does.
 */
export const STOP: ReadonlySet<string> = new Set(
  `
    der die das den dem des ein eine einen einem einer eines und oder aber nicht kein keine ist sind war waren wird
    werden hat haben hatte sich sein seine seinem seinen ihr ihre ihren ihrem mit ohne von vom zum zur für auf aus
    bei nach über unter vor hinter neben zwischen durch gegen als wie dann noch schon sehr mehr ganz nur auch man
    sie wir ihn ihm dabei dort hier jetzt wieder immer etwas alles beim ins ans worden

    the and but not with without from into onto over under behind between through against while then still very more
    just only also they she her his him its their this that these those there here now again always some all has
    have had was were are being been for out off about after before during across around

    shot frame framing camera lens angle close closeup wide medium extreme establishing view point pov ots shoulder
    insert macro dutch aerial low high top cut scene take light lighting shadow colour color grade grading
    background foreground left right front back side centre center image picture clip video kamera einstellung
    totale halbtotale nahaufnahme gross grossaufnahme bild szene licht schatten vordergrund hintergrund links rechts
    vorne hinten mitte oben unten

    day night morning evening interior exterior int ext outside inside tag nacht morgen abend innen aussen draussen
    drinnen
  `.trim().split(/\s+/),
);
