// The keys of the job directory that every installation has.
#include <sstream>

#include "design/job/job_directory.h"

namespace kavit {

namespace {

using entries_t = std::map<std::string, job_dir_entry_t, std::less<>>;

// Files of the other programs that work on the same jobs. Nothing here opens them, but their keys are taken.
constexpr const char* OTHER_KEYS =
    "SCMBIN WAVEBIN DESPROT SCMSEC SCMLOK WAVELOK SCMGRP SCMREP SCMLIBREP SCMASC SCMMCF SCMINCNLXF "
    "PCBINCNLXF HYBINCNLXF SCMFULLNLXF PCBFULLNLXF HYBFULLNLXF PCBCOMPNLXF HYBCOMPNLXF HYBDESIGNDB "
    "PCBASCIIOUT HYBASIICOUT PCBASC HYBASC SCMBASENLXF SCMDESIGNDB SCMBLOCKDB SCMDESDBDIR SCMDIAGFILE "
    "SCMSECGRA ERROR CADATNET CADATMODEL HILONET HILOMODEL SPICENET ASTECNET SCMGRADIR WAVEASC "
    "SABERNET SABERMODEL CLASSICNET NELSIMNET BUSFILE PCBBIN PCBGRA PCBLOK PCBSEC PCBGRP PCBWORNLXF "
    "PCBSECNLXF PCBCMPLSTU PCBCMPLSTF PCBPRTLSTU PCBPRTLSTF PCBATTLSTU PCBATTLSTF PCBDRLLSTU "
    "PCBDRLLSTF HYBBIN HYBGRA HYBLOK HYBSEC HYBGRP PCBROUBIN PCBROURCF PCBROUREP PCBROULOK HYBROUBIN "
    "HYBROURCF HYBROUREP HYBROULOK UPLOAD DOWNLOAD INT_IN INT_OUT CAM POSTPR MCMCMF HYBCMF PCBCMF "
    "PANBIN PANGRA PANLOK PANSEC PANSDM PANSYM PANREP PPRINTER PPRSPOOL MISCDIR MISCGRADIR "
    "SCMOLDFNLXF PCBOLDFNLXF THERMFILE QZESIMDIR QZENIF QZEAIF QZEMAILIN QZEMAILOUT QZELAF NLXFOLD "
    "QZEIRG QZEQUADDIR QZEQUAD QZEQUADLOK MCMINCNLXF MCMFULLNLXF MCMCOMPNLXF MCMDESIGNDB MCMASC "
    "MCMBIN MCMGRA MCMLOK MCMSEC MCMGRP MCMASCIIOUT MCMROUBIN MCMROURCF MCMROUREP MCMROULOK "
    "QZEDEFAULTS COMPIGNORE MCMCDF HYBCDF PCBCDF QZEDIR QZEMLCT MCMCAF HYBCAF PCBCAF NLXFEXPORT "
    "PCBBACKUP HYBBACKUP MCMBACKUP IGESFILE ";

// Chosen by the first three letters, so the key must come without its @. CAM or ERROR match no
// prefix and go to misc.
std::string directoryOf(std::string_view key) {
  constexpr std::pair<std::string_view, std::string_view> DIRECTORIES[] = {
      {"PCB", "pcb"}, {"HYB", "hybrid"}, {"MCM", "mcm"}, {"SCM", "scm"}};
  for (const auto& [prefix, directory] : DIRECTORIES)
    if (key.starts_with(prefix)) return std::string(directory);
  return "misc";
}

job_dir_entry_t entryOf(const std::string& key) {
  std::string name = key;
  // Only A to Z are changed, whatever the locale. Digits and underscores stay, so INT_IN becomes
  // int_in.
  for (char& letter : name)
    if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
  const std::string directory = directoryOf(key);
  // The ending of the key tells directories from files: SCMGRADIR is the directory scm/scmgradir
  // within a job. Its flat template has no dot, so jobDirJoin puts it below the base instead of
  // appending it as an extension.
  if (key.ends_with("DIR") || key.ends_with("DESIGNDB")) return {true, name, directory + "/" + name};
  // The dot makes the flat name an extension. For a job amp, PCBBIN is amp.pcbbin in flat mode and
  // pcb/amp.pcbbin within the job's directory.
  return {false, "." + name, directory + "/%j." + name};
}

}  // namespace

entries_t builtInJobDirEntries() {
  // These have templates that entryOf could not derive from the key. Those with %m are named after
  // the member, so that one job can have several: member 2 of @SCMGRA is scm/gra/sht2.gra.
  entries_t entries = {
      {"@PCBROURIF", {false, ".rif", "pcb/router/%j.rif"}},
      {"@PCBROUOIF", {false, ".oif", "pcb/router/%j.oif"}},
      {"@HYBROURIF", {false, ".rif", "hybrid/router/%j.rif"}},
      {"@HYBROUOIF", {false, ".oif", "hybrid/router/%j.oif"}},
      {"@MCMROURIF", {false, ".rif", "mcm/router/%j.rif"}},
      {"@MCMROUOIF", {false, ".oif", "mcm/router/%j.oif"}},
      {"@REPORT", {false, ".rep", "report/%m.rep"}},
      {"@PLCPIF", {false, ".pif", "pcb/%j.pif"}},
      {"@PCBDESIGNDB", {true, "pcb", "pcb/%j"}},
      {"@SCMGRA", {false, "sht%m.gra", "scm/gra/sht%m.gra"}},
  };
  std::istringstream keys(OTHER_KEYS);
  // The @ is added only for the map, after entryOf has looked at the bare key. A key that stands
  // in the table above as well would keep its template from there.
  for (std::string key; keys >> key;) entries.try_emplace("@" + key, entryOf(key));
  return entries;
}

}  // namespace kavit
