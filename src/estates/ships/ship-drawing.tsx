/** The way to and from port: houses and a light to the left, the far shore to the right. */
export function Coasts({ isUnderSail }: { isUnderSail: boolean }) {
  // The scene comes back as loose siblings in a fragment, so the parent and the stylesheet place
  // them, and SVG paints in source order: far, mid, near, then the lit windows on top. Moving a
  // path up would put it behind the land. The far shore is drawn only under sail, while the left
  // coast and the sea are there in each scene. The sea alone sets preserveAspectRatio to none, so
  // its waves stretch with the box, where the coasts keep their proportions.
  return (
    <>
      <i className="moon" />
      <svg className="coast coast--from" viewBox="0 0 300 120">
        <path className="far" d="M0 120V70l20-18 26 12 18-14 30 22 26-4 30 20 50 6 40 26z" />
        <path
          className="mid"
          d="M0 120V76l14-14 14 14v20h10V62l16-16 16 16v34h14V74l12-12 12 12v46zM118 120V44h-4v-5h4l6-9h8l6 9h4v5h-4v76z"
        />
        <path
          className="near"
          d="M0 120v-14h178v14zM160 106V72h4v34zM150 72l40-16 1 4-38 15zM188 58h2v18h-2zM184 76h10v8h-10z"
        />
        <path className="lit" d="M46 68h7v8h-7zM8 82h6v7H8zM123 32h9v8h-9zM104 82h6v7h-6z" />
      </svg>
      {isUnderSail && (
        <svg className="coast coast--to" viewBox="0 0 300 120">
          <path className="far" d="M60 120c30-10 50-34 90-38s70-24 150-28v66z" />
          <path className="mid" d="M120 120c8-20 30-22 40-40 14-22 40-20 60-24l80-8v72z" />
          <path
            className="near"
            d="M204 62l4-46h-4V8h5v4h5V8h6v4h5V8h5v8h-4l4 46zM250 60V44l14-12 14 12v16zM90 120v-8h60v8zM100 112v8M130 112v8"
          />
          <path className="lit" d="M214 24h7v9h-7zM260 46h7v8h-7z" />
        </svg>
      )}
      <svg className="sea" viewBox="0 0 1200 122" preserveAspectRatio="none">
        <path d="M40 26h60M130 44h90M20 72h80M180 92h50M880 24h70M1010 48h110M930 78h60M1080 96h70M820 104h70M300 110h70" />
      </svg>
    </>
  )
}

/** Masts and ropes, with the sails set or furled. */
export function Rigging({ isUnderSail }: { isUnderSail: boolean }) {
  // The view box is 640 by 420 here, in Hull and in Stocks, so that the three drawings line up
  // when laid over each other. The main mast ends at y 226, just above the deck that Hull draws at
  // y 230. Sails come after ropes and spars and so cover them. Seams belong to the set sails
  // alone, since they follow curves the furled ones don't have.
  return (
    <svg viewBox="0 0 640 420">
      <path
        className="rope"
        d="M330 8L212 196M330 8L470 208M478 40L606 200M478 40L638 176M142 54L54 190M142 54L330 96M330 8L478 44M330 60L258 226M330 60L402 226M478 74L436 210M478 74L524 206"
      />
      <path
        className="spar"
        d="M326 226l2-222h4l2 222zM474 210l2-174h4l2 174zM139 194l1-144h4l1 144zM584 208l54-36 2 4-48 38zM254 88h152v5H254zM276 30h114v4H276zM426 102h108v4H426zM440 54h82v4h-82z"
      />
      {isUnderSail ? (
        <>
          <path
            className="sail"
            d="M258 93h144c17 28 18 60 8 92-48-12-102-12-150 0 14-32 14-64-2-92zM280 34h106c12 16 13 34 7 50-38-7-78-7-114 0 9-17 10-34 1-50zM430 106h100c14 24 15 50 7 76-34-9-72-9-106 0 11-26 11-52-1-76zM444 58h74c9 13 10 27 5 40-27-5-54-5-80 0 7-13 8-27 1-40zM92 178L198 56c6 44-2 84-18 122-28-7-58-7-88 0zM534 84l94 90c-30-2-56 2-82 10 2-36-2-70-12-100z"
          />
          <path
            className="seam"
            d="M294 93c12 30 12 60 2 86M331 93c4 28 4 58 0 83M368 93c10 30 10 60 2 86M462 106c10 26 10 48 2 70M498 106c8 26 8 48 2 70M310 34c7 16 7 32 2 47M354 34c7 16 7 32 2 47M130 136c18 0 36 0 60 4M112 158c24-1 48 0 74 4"
          />
        </>
      ) : (
        <path
          className="sail"
          d="M262 92h136q8 7-2 13-66 6-132 0-10-6-2-13zM282 33h102q7 6-1 11-50 5-100 0-8-5-1-11zM434 105h92q7 6-1 12-45 5-90 0-8-6-1-12zM446 57h70q6 5-1 10-34 4-68 0-7-5-1-10zM94 176L194 60q8 2 6 10L104 182q-10 2-10-6z"
        />
      )}
      <path className="flag" d="M332 4h34l-8 6 8 6h-34z" />
    </svg>
  )
}

/** Cut open amidships, with room for the cargo. */
export function Hull() {
  // Planks are painted first and the bilge, ribs and wales over them. The ribs stand 46 apart from
  // x 150 to 518 and run from y 272 to 352, the same height as the bilge, so a change to one needs
  // a change to the other. ShipInSection lays the cargo over this drawing.
  return (
    <svg viewBox="0 0 640 420">
      <path
        className="planks"
        d="M46 186h16v8h150v36h256v-24h120l22-12c-6 62-28 130-70 164-18 16-40 28-72 28H136c-30 0-48-20-56-52z"
      />
      <path className="rudder" d="M66 262l-16 4 14 118h30l-8-20z" />
      <path className="bilge" d="M104 272h472c-10 30-24 58-44 80H116c-8-24-12-52-12-80z" />
      <path
        className="rib"
        d="M150 272v80M196 272v80M242 272v80M288 272v80M334 272v80M380 272v80M426 272v80M472 272v80M518 272v80"
      />
      <path className="wale" d="M56 230h156M212 238h256M468 214h130M66 268h520M112 352h424M60 206h152M100 384h360" />
      <path className="pane" d="M78 212h14v12H78zM102 212h14v12h-14zM126 212h14v12h-14z" />
    </svg>
  )
}

/** What a ship stands on out of the water. */
export function Stocks() {
  // The props start at y 384 to 386, where the keel in Hull lies at y 386, and reach down to the
  // ground line at y 420.
  return (
    <svg viewBox="0 0 640 420">
      <path
        className="stocks"
        d="M130 384l-34 36M200 386v34M290 386v34M380 386v34M440 384l34 36M60 330L20 420M560 330l46 90M40 420h580"
      />
    </svg>
  )
}
