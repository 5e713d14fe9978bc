/*
 * Checks how the name of a design and a key become a path, both for flat files and for jobs that
 * are directories with members. The environment decides: vmr_job chooses the layout or lists the
 * directories to search, vmr_router names the folder of flat files and vmr_programs leads to
 * additional keys. A test therefore sets the variables first and makes its job_directory_t
 * afterwards.
 */
#include "design/job/job_directory.h"

#include <cstdlib>

#include "design/job/job_files.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

struct JobDirectory : testing::Test {
  const scratch_directory_t scratch;

  // The environment belongs to the whole process, so values left behind would reach the tests that
  // run next.
  ~JobDirectory() override {
    for (const char* name : {"vmr_job", "vmr_router", "vmr_programs"}) ::unsetenv(name);
  }
  static std::string pathOf(const std::string& name, const std::string& key = "@PCBROURIF") {
    // Made anew for each call, so a path follows the variables as they are now.
    const job_directory_t directory;
    return directory.routerDesignPath(directory.splitDesignName(name), key);
  }
};

TEST_F(JobDirectory, FlatFilesLieSideBySide) {
  ::setenv("vmr_job", "NO", 1);
  EXPECT_EQ(pathOf("d"), "router/d.rif");
  ::setenv("vmr_router", ".", 1);
  EXPECT_EQ(pathOf("d.rif", "@HYBROUOIF"), "./d.oif");
  // An unknown key gives an empty path.
  EXPECT_EQ(pathOf("d", "@NONE"), "");

  const job_directory_t directory;
  const design_name_t name = directory.splitDesignName("d");
  EXPECT_EQ(directory.reportFilePath(name, "nets"), "nets.rep");
  EXPECT_EQ(directory.reportFilePath(name, "a.b/nets"), "a.b/nets.rep");
  EXPECT_EQ(directory.reportFilePath(name, "nets.txt"), "nets.txt");
  // An ending is normally kept, as in nets.txt, but v1.3 is the name of the design itself, so its
  // .3 does not count as one.
  EXPECT_EQ(directory.reportFilePath(directory.splitDesignName("v1.3.rif"), "v1.3"), "v1.3.rep");
}

TEST_F(JobDirectory, JobsAreDirectoriesWithMembers) {
  std::filesystem::create_directories(scratch.file("new"));
  std::filesystem::create_directories(scratch.file("old/x/pcb"));
  std::filesystem::create_directories(scratch.file("old/y"));
  std::filesystem::create_directories(scratch.file("new/y"));
  ::setenv("vmr_job", (scratch.file("new") + ";" + scratch.file("old")).c_str(), 1);
  EXPECT_EQ(pathOf("x"), scratch.file("old/x/pcb/router/x.rif"));
  EXPECT_EQ(pathOf("x/m"), scratch.file("old/x/pcb/router/m.rif"));
  // y is in both directories and the first in the list wins; x is only in the second and is found
  // there.
  EXPECT_EQ(pathOf("y/m.rif", "@MCMROURIF"), scratch.file("new/y/mcm/router/m.rif"));
  EXPECT_EQ(pathOf("z"), "z/pcb/router/z.rif");

  const job_directory_t directory;
  const design_name_t name = directory.splitDesignName("x/m");
  EXPECT_EQ(directory.splitDesignName("a/b/c").design, "a/b/c");
  // The folder given with the report is dropped, and asking for the path also creates the report
  // directory.
  EXPECT_EQ(directory.reportFilePath(name, "d/nets"), scratch.file("old/x/report/nets.rep"));
  EXPECT_TRUE(std::filesystem::is_directory(scratch.file("old/x/report")));

  using enum job_dir_result_t;
  const auto makeDatabase = [&](const std::string& job) {
    return jobDirMakeFor(directory, job, "m", "@PCBDESIGNDB", {}).result;
  };
  EXPECT_EQ(makeDatabase(name.jobPath), ok);
  EXPECT_EQ(makeDatabase(name.jobPath), exists);
  // Only the database is created, not a missing job around it.
  EXPECT_EQ(makeDatabase(scratch.file("none")), cannot_create);
  EXPECT_EQ(jobDirFindDesign(directory, "z").result, not_found);
  EXPECT_EQ(jobDirFindDesign(directory, "x y").result, invalid_name);

  scratch.write("old/x/pcb/m.prk", "");
  scratch.write("old/x/pcb/x.prk", "");
  removeComponentLock(directory, name);
  EXPECT_EQ(scratch.read("old/x/pcb/m.prk"), "(none)");
  // An empty text means that the file is still there: only the lock of member m goes.
  EXPECT_EQ(scratch.read("old/x/pcb/x.prk"), "");

  ::setenv("vmr_job", "No", 1);
  // The case matters, so "No" is taken as a directory.
  EXPECT_FALSE(job_directory_t().isFlat());
}

TEST_F(JobDirectory, InstallationsAddKeys) {
  std::filesystem::create_directories(scratch.file("protocol"));
  scratch.write("protocol/dir_struct",
                "MYKEY DIRECTORY tools/mine\n@MINE FILE a/%j.my\n@PCBROURIF FILE a/b\nX Y\n");
  ::setenv("vmr_programs", scratch.file("").c_str(), 1);
  ::setenv("vmr_job", "/nowhere", 1);
  const job_directory_t directory;
  ASSERT_TRUE(directory.lookup("@MYKEY"));
  EXPECT_TRUE(directory.lookup("@MYKEY")->isDirectory);
  // With flat files only the ending of the template remains; in a job %j becomes the name of the
  // job.
  EXPECT_EQ(directory.lookup("@MINE")->flatTemplate, ".my");
  EXPECT_EQ(directory.path("/j/x", {}, "@MINE"), "/j/x/a/x.my");
  // The file cannot replace a key that is built in, and its line "X Y" adds none.
  EXPECT_EQ(pathOf("x"), "x/pcb/router/x.rif");
  EXPECT_FALSE(directory.lookup("@X"));
}

}  // namespace
}  // namespace kavit
