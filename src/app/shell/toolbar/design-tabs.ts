// What the toolbar shows while a design is modelled, sketched, formed, configured or unfolded.
import { type PanelRow, panel, SELECTION } from './panels';

const MODIFY_TAIL = `
  / move align delete / arrange "Simplify" (simp1 simp2 simp3)
  / material appearance managemat / params computeall`;

const INSPECT_LIST = `
  measure interference section cutlist routereport / dfm costing
  / curvcomb curvmap draftan envmap isocurve zebra / access com minrad / fastener navigator
  / compcolors meshgroups / history sustain`;

/** They follow the own panels of most tabs. */
// biome-ignore format: menus are written in their groups
const COMMON: PanelRow[] = [
  panel('ASSEMBLE', 'insertcomp component joint', `
    insertcomp component compfrombodies dupjoints
    / constrain alignc anglec centerc tangentc widthc / joint asbuilt jointorigin rigid
    / drive capture revert motionlink motionstudy / contactsets allcontact`),
  panel('CONFIGURE', 'config configtable configrules'),
  panel('CONSTRUCT', 'offplane', `
    ucs / offplane angplane tanplane midplane perpplane plane2e plane3p planepath
    / axiscyl axisperp axis2pl axis2pt axisedge / ptvertex pt2e pt3pl ptcenter ptedgepl ptpath`),
  panel('INSPECT', 'measure section', INSPECT_LIST),
  panel('INSERT', 'insderive canvas insmesh', `
    decal canvas inssvg insdxf insmesh insertcomp insfast dupjoints insderive mcmaster mfrpart
      traceparts`),
  panel('SELECT', 'mselect', SELECTION),
];

// biome-ignore format: menus are written in their groups
export const DESIGN_PANELS: Record<string, PanelRow[]> = {
  SOLID: [
    panel('CREATE', 'component sketch extrude revolve hole pattern form', `
      component sketch form basefeat "Create PCB" (pcblinked pcbderive pcbunlinked) derive
      / extrude revolve sweep loft rib web dovetail emboss / hole thread
      / box cylinder sphere torus coil pipe weldment route boundsolid
      / "Pattern" (pattern cpattern pathpattern) mirror thicken boundary`),
    panel('MODIFY', 'presspull fillet chamfer shell combine move params', `
      presspull fillet fullround chamfer
      / shell draft scale combine offsetface replaceface fillhole splitface splitbody silhouette ${MODIFY_TAIL}`),
    ...COMMON,
  ],
  SURFACE: [
    panel('CREATE', 'sketch extrudesurf revolvesurf patch ruled offsetsurf', `
      sketch form derive / extrudesurf revolvesurf sweep loft patch ruled offsetsurf blendsurf
      / "Pattern" (pattern cpattern pathpattern) mirror / thicken boundary flatten / basefeat`),
    panel('MODIFY', 'presspull fillet trimsurf extendsurf stitch', `
      presspull fillet chamfer
      / trimsurf untrim extendsurf stitch unstitch mergefaces reversenormal
      / scale offsetface replaceface splitface splitbody silhouette ${MODIFY_TAIL}`),
    ...COMMON,
  ],
  MESH: [
    panel('CREATE', 'insmesh meshsection tessellate form', 'insmesh meshsection tessellate / form basefeat'),
    panel('PREPARE', 'facegroups meshrepair reorient', 'facegroups meshrepair reorient meshflip'),
    panel('MODIFY', 'remesh reduce planecut erasefill meshcombine separate meshdirect smooth convertmesh params', `
      remesh reduce planecut erasefill meshshell scale / meshcombine separate smooth
      / meshdirect meshdelete reversenormal / convertmesh / material appearance managemat
      / params computeall`),
    ...COMMON,
    panel('EXPORT', 'meshexport'),
  ],
  'SHEET METAL': [
    panel('CREATE', 'component sketch flange bend flatpattern', `
      sketch component derive / flange contourflange loftedflange hem bend / rip seam
      / unfold refold / converttosm flatpattern / hole thread
      / "Pattern" (pattern cpattern pathpattern) mirror / basefeat`),
    panel('MODIFY', 'smrules presspull fillet chamfer move params', `
      presspull fillet chamfer / smrules unfold refold
      / scale combine splitface splitbody ${MODIFY_TAIL}`),
    ...COMMON,
  ],
  PLASTIC: [
    panel('CREATE', 'sketch extrude revolve hole boss rib web pattern', `
      sketch form derive
      / extrude revolve sweep loft rib web dovetail emboss boss rest lip snapfit geopattern
      / hole thread / box cylinder sphere torus coil pipe
      / "Pattern" (pattern cpattern pathpattern) mirror / thicken boundary / basefeat`),
    panel('MODIFY', 'presspull fillet chamfer shell draft move params', `
      plasticrules / presspull fillet chamfer
      / shell draft scale combine offsetface replaceface splitface splitbody silhouette ${MODIFY_TAIL}`),
    ...COMMON.slice(0, 3),
    panel('INSPECT', 'measure section draftan thickness', `
      measure interference section
      / draftan thickness geomvalidation curvcomb curvmap envmap isocurve zebra
      / access com minrad / compcolors meshgroups / history sustain`),
    ...COMMON.slice(4),
  ],
  MANAGE: [
    panel('BOM', 'bom cutlist'),
  ],
  UTILITIES: [
    panel('MAKE', 'print3d', 'print3d exportstep exportglb'),
    panel('ADD-INS', 'scripts addstore'),
    panel('UTILITY', 'diag log', 'diag log feedback'),
    panel('INSPECT', 'measure interference section curvcomb zebra com sustain', INSPECT_LIST),
    panel('SELECT', 'mselect', SELECTION),
  ],
  SKETCH: [
    panel('CREATE', 'line rect circle arc polygon ellipse slot spline', `
      line midline "Rectangle" (rect rect3 rectc) "Circle" (circle circle2 circle3 circlet circle3t)
        "Arc" (arc arcc arct) "Polygon" (polygon polyin polyedge) ellipse
        "Slot" (slot slot2 slotc slot3a slotca) "Spline" (spline spline2) conic skpoint sktext
      / skmirror skcpat skrpat
        "Project / Include" (project intersect spunprofile include projsurf intcurve isocurveSk)
      / dimension`),
    panel('MODIFY', 'skfillet trim offset skmirror skcpat', `
      skfillet "Chamfer" (skchamfer skchamfer2 skchamfer3) blendcurve offset
      / trim extend brk skscale move / params`),
    panel('CONSTRAINTS', 'dimension c_coin c_col c_conc c_mid c_fix c_par c_perp c_hv c_tan c_curv c_eq c_sym', `
      autocons autoconsdatum
      / c_hv c_coin c_tan c_eq c_par c_perp c_fix c_mid c_conc c_col c_sym c_curv c_poly`),
    panel('INSPECT', 'measure', 'measure section curvcomb curvmap com'),
    panel('INSERT', 'insdxf canvas', 'decal canvas inssvg insdxf'),
    panel('SELECT', 'select', 'select construction sk_delete'),
    panel('FINISH SKETCH', 'finish', 'finish finishauto'),
  ],
  FORM: [
    panel('CREATE', 'fm_box fm_plane fm_cylinder fm_sphere fm_torus fm_quadball fm_extrude', `
      fm_box fm_plane fm_cylinder fm_sphere fm_torus fm_quadball fm_pipe fm_face
      / fm_extrude fm_revolve fm_sweep fm_loft`),
    panel('MODIFY', 'fm_edit fm_insertedge fm_subdivide fm_bevel fm_crease fm_uncrease fm_erase', `
      fm_edit fm_insertedge fm_subdivide fm_insertpoint fm_mergeedge fm_bridge fm_fillhole fm_erase
        fm_weld fm_unweld
      / fm_crease fm_uncrease fm_bevel fm_slide fm_pull fm_flatten fm_straighten fm_smooth fm_match
        fm_interpolate fm_thicken fm_freeze fm_unfreeze / fm_ring`),
    panel('SYMMETRY', 'fm_mirrorint fm_mirrordup fm_circdup', `
      fm_mirrorint fm_circint fm_mirrordup fm_circdup fm_clearsym fm_isosym`),
    panel('UTILITIES', 'fm_display fm_repair', 'fm_display fm_repair fm_uniform fm_convert fm_edgepreview'),
    panel('FINISH FORM', 'fm_finish'),
  ],
  CONFIGURE: [
    panel('CONFIGURE', 'cfgparam cfgfeature cfgappearance cfgvisible', `
      cfgparam cfgfeature cfgappearance cfgvisible / configtable configrules`),
    panel('SELECT', 'mselect', SELECTION),
    panel('FINISH CONFIGURE', 'finishconfig'),
  ],
  'FLAT PATTERN': [
    panel('CREATE', 'sketch hole', 'sketch / hole thread / "Pattern" (pattern cpattern pathpattern) mirror'),
    panel('MODIFY', 'presspull fillet chamfer params', `
      presspull fillet chamfer / splitface splitbody / params computeall`),
    panel('INSPECT', 'measure', 'measure interference section'),
    panel('INSERT', 'insdxf', 'decal canvas inssvg insdxf'),
    panel('SELECT', 'mselect', SELECTION),
    panel('FINISH FLAT PATTERN', 'finishflat', 'finishflat exportflat exportflatdwg'),
  ],
};
