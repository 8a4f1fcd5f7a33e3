// The sites of suppliers, and what the host hands the first window of their downloads.

export interface LibraryFile {
  name: string;
  text: string;
}

/** A 3D model, or KiCad files with the host name of their site. */
export type PartDownload =
  { name: string; base64: string; size: number } | { eda: LibraryFile[]; from: string };

export interface Site {
  id: string;
  name: string;
  url: string;
  tip: string;
  /** It has symbols and footprints rather than models. */
  eda?: boolean;
}

// biome-ignore format: a table
export const SITES: Site[] = [
  { id: 'mcmaster', name: 'McMaster-Carr', url: 'https://www.mcmaster.com/',
    tip: 'Open a part, pick "3-D STEP" under CAD and click Download — it drops into your design.' },
  { id: 'misumi', name: 'MISUMI', url: 'https://us.misumi-ec.com/',
    tip: 'Configure the part, click CAD Download and pick STEP. A free MISUMI login is needed for CAD.' },
  { id: 'traceparts', name: 'TraceParts', url: 'https://www.traceparts.com/en',
    tip: 'Millions of manufacturer parts (Bosch Rexroth, SMC, Festo, Schneider…). Pick STEP AP214 and download. Free login needed.' },
  { id: '3dcc', name: '3D ContentCentral', url: 'https://www.3dcontentcentral.com/',
    tip: 'Supplier and user parts. Choose the STEP format and download. Free login needed.' },
  { id: 'adc', name: 'AutomationDirect', url: 'https://www.automationdirect.com/',
    tip: 'Open a product, go to its Drawings / CAD tab and download the 3D STEP file.' },
  { id: 'grainger', name: 'Grainger', url: 'https://www.grainger.com/',
    tip: 'Many items have a CAD download on the product page — pick STEP.' },
  { id: 'snapmagic', name: 'SnapMagic', url: 'https://www.snapeda.com/', eda: true,
    tip: 'Electronics symbols and footprints. Search the part, click Download Symbol and Footprint, and choose KiCad. Free login needed.' },
  { id: 'ultralibrarian', name: 'Ultra Librarian', url: 'https://www.ultralibrarian.com/', eda: true,
    tip: 'Electronics symbols and footprints. Open the part, click Download Now, tick KiCad and download. Free login needed.' },
  { id: 'cse', name: 'Component Search Engine', url: 'https://componentsearchengine.com/', eda: true,
    tip: 'Electronics symbols and footprints. Search the part and download the ECAD model; choose KiCad when asked. Free login needed.' },
  { id: 'digikey', name: 'Digi-Key', url: 'https://www.digikey.com/', eda: true,
    tip: 'Electronic parts. On a product page open "EDA / CAD Models": choose KiCad for the symbol and footprint, or STEP for a 3D model.' },
  { id: 'mouser', name: 'Mouser', url: 'https://www.mouser.com/', eda: true,
    tip: 'Electronic parts. On a product page click the ECAD Model link and choose KiCad for the symbol and footprint.' },
  { id: 'grabcad', name: 'GrabCAD', url: 'https://grabcad.com/library',
    tip: "Community models. Download the STEP or STL file (free login). Check the model's license before using it in a product." },
  { id: 'radwell', name: 'Radwell', url: 'https://www.radwell.com/',
    tip: "Radwell is for finding, pricing and buying industrial parts (new and surplus) — it doesn't offer 3D models. For a model of the same part, search its part number on TraceParts or the maker's site." },
];

/** An id that is not known stands for the first. */
export const siteOf = (id: unknown, sites = SITES): Site => sites.find(site => site.id === id) ?? sites[0];
